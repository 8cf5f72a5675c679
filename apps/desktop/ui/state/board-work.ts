import { create } from 'zustand'

/** Whether the board on show is being changed as a whole, as by a router. Until that has ended the ways to others are closed. */
export const useBoardWork = create(() => ({ isBusy: false }))
