import { cssPath } from './css-path.ts'
import { describe } from './element-info.ts'
import { type ElementMatch, rankMatches } from './element-scores.ts'

const CANDIDATE_SELECTOR =
  'a[href],button,input,select,textarea,option,summary,[role],[tabindex],[data-testid],[aria-label],label,h1,h2,h3'

/** The visible elements whose names fit the query, the best first, each with a selector that leads to it. */
export function find(query: string, limit = 10): ({ ref: string } & ElementMatch)[] {
  const elements = [...document.querySelectorAll(CANDIDATE_SELECTOR)]
  const visible = elements.flatMap((element) => {
    // The options of a closed select have no place of their own.
    const { x, y, width, height } = (
      (element.matches('option') && element.closest('select')) ||
      element
    ).getBoundingClientRect()
    return width > 0 && height > 0 ? [{ element, ...describe(element), bounds: { x, y, width, height } }] : []
  })
  return rankMatches(visible, query, limit).map(({ element, ...match }) => ({ ref: cssPath(element), ...match }))
}
