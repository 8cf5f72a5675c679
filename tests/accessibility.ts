import axe from 'axe-core'

/** What would keep somebody from reading or using what the page shows. */
export async function seriousProblems(): Promise<string[]> {
  endMovements()
  const { violations } = await axe.run(document.body, { rules: { region: { enabled: false } } })
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html} ${node.failureSummary}`))
}

/** What is still fading in has too little contrast. Waiting isn't enough: out of sight it may stand still for ever. */
function endMovements(): void {
  const isEnding = ({ effect, playState }: Animation) =>
    playState !== 'finished' && effect?.getComputedTiming().endTime !== Infinity // spinners never end
  let movements = document.getAnimations().filter(isEnding)
  while (movements.length > 0) {
    for (const movement of movements) movement.finish()
    movements = document.getAnimations().filter(isEnding) // a colour that has arrived sets off those that inherit it
  }
}
