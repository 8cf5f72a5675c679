import { useEffect, useState } from 'react'

/**
 * What a check has found out about exactly these inputs; undefined until then, after it failed, and without inputs. Answers
 * about earlier inputs are dropped. The check itself must stay the same from one drawing of the screen to the next; another
 * value of `round` has it run once more.
 */
export function useCheckedValue<const Inputs extends readonly unknown[], Answer>(
  inputs: Inputs | null,
  check: (...inputs: Inputs) => Promise<Answer>,
  round?: unknown,
): Answer | undefined {
  const [current, setCurrent] = useState({ inputs, round })
  const [checked, setChecked] = useState<{ about: typeof current; answer: Answer }>()
  const isCurrent = Object.is(current.round, round) && sameInputs(current.inputs, inputs)
  if (!isCurrent) setCurrent({ inputs, round })

  useEffect(() => {
    if (!current.inputs) return undefined
    let isOvertaken = false
    check(...current.inputs).then(
      (answer) => !isOvertaken && setChecked({ about: current, answer }),
      () => {}, // as good as no answer
    )
    return () => {
      isOvertaken = true
    }
  }, [current, check])
  return isCurrent && checked?.about === current ? checked.answer : undefined
}

const sameInputs = (a: readonly unknown[] | null, b: readonly unknown[] | null): boolean =>
  a === b || (a !== null && a.length === b?.length && a.every((input, index) => Object.is(input, b[index])))
