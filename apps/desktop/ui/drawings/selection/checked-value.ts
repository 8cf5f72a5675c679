import { useEffect, useState } from 'react'

/**
 * What a check has found out about exactly these inputs; undefined until then, after it failed, and without inputs. Answers
 * about earlier inputs are dropped. The check itself must stay the same from one drawing of the screen to the next.
 */
export function useCheckedValue<const Inputs extends readonly unknown[], Answer>(
  inputs: Inputs | null,
  check: (...inputs: Inputs) => Promise<Answer>,
): Answer | undefined {
  const [current, setCurrent] = useState(inputs)
  const [checked, setChecked] = useState<{ inputs: Inputs; answer: Answer }>()
  const isCurrent = sameInputs(current, inputs)
  if (!isCurrent) setCurrent(() => inputs)

  useEffect(() => {
    if (!current) return undefined
    let isOvertaken = false
    check(...current).then(
      (answer) => !isOvertaken && setChecked({ inputs: current, answer }),
      () => {}, // as good as no answer
    )
    return () => {
      isOvertaken = true
    }
  }, [current, check])
  return isCurrent && current && checked?.inputs === current ? checked.answer : undefined
}

const sameInputs = (a: readonly unknown[] | null, b: readonly unknown[] | null): boolean =>
  a === b || (a !== null && a.length === b?.length && a.every((input, index) => Object.is(input, b[index])))
