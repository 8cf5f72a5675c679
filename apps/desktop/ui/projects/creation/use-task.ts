import { useState } from 'react'

type TaskName = 'create' | 'import' | 'adopt' | 'folder'

export type Task = ReturnType<typeof useTask>

/** What a dialog waits for: one thing at a time. Remembers why the last one failed. */
export function useTask() {
  const [running, setRunning] = useState<TaskName | null>(null)
  const [error, setError] = useState<unknown>(null)

  async function run(name: TaskName, work: () => Promise<void>): Promise<void> {
    if (running) return
    setRunning(name)
    setError(null)
    try {
      await work()
    } catch (reason) {
      setError(reason)
    } finally {
      setRunning(null)
    }
  }

  return { running, error, run, forgetError: () => setError(null) }
}
