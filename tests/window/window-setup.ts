import { afterEach } from 'vitest'
import { shownInWindow } from './window.ts'

// What fails by chance can't be looked at again, so the output tells what the window showed.
afterEach(async ({ task }) => {
  if (task.result?.errors?.length) console.error(await shownInWindow()?.catch(String))
})
