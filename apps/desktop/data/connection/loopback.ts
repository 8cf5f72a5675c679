/** Whether the address is one of this computer, which is there without any network. */
export const isLoopback = (baseUrl: string): boolean =>
  /^https?:\/\/(?:localhost|127\.0\.0\.1|\[::1\])(?:[:/]|$)/i.test(baseUrl)
