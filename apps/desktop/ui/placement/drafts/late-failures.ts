import { createStore } from 'zustand/vanilla'

/** What failed after its screen had gone, by the board that it was about: the next screen of that board tells it. */
const untold = createStore<Record<string, string>>(() => ({}))

export const lateFailures = {
  add: (board: string, text: string) => untold.setState({ [board]: text }),
  /** Each is told once. */
  take(board: string): string | undefined {
    const { [board]: text, ...others } = untold.getState()
    if (text !== undefined) untold.setState(others, true)
    return text
  },
  subscribe: untold.subscribe,
}
