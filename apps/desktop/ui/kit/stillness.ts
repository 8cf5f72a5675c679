/** Whether the user has asked the system for less movement. */
export const prefersStillness = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches
