import { afterAll, beforeEach } from 'vitest'
import '../apps/desktop/ui/shell/install-board-views.ts'
import '../apps/desktop/ui/shell/install-screens.ts'
import { AREA_SCREENS, BOARD_SCREENS, BOARD_VIEWS } from '../apps/desktop/ui/state/board-views.ts'
import { SCREENS } from '../apps/desktop/ui/state/screens.ts'

/** For the tests of the calling file every place of the workspace has a screen, which shows only the place's name. */
export function fillScreens(): void {
  // Before each of them, as some put other screens there.
  const tables = [BOARD_VIEWS, AREA_SCREENS, BOARD_SCREENS, SCREENS].map((table) => [table, { ...table }] as const)
  beforeEach(() => {
    for (const [table] of tables) {
      for (const name of Object.keys(table)) Object.assign(table, { [name]: () => <p data-testid={name}>{name}</p> })
    }
  })
  afterAll(() => {
    for (const [table, before] of tables) Object.assign(table, before)
  })
}
