/** Memoizes: computes once for each object and keeps the answer as long as the object lives. */
export function remembered<Key extends object, Value>(compute: (key: Key) => Value): (key: Key) => Value {
  const known = new WeakMap<Key, { value: Value }>()
  return (key) => {
    let answer = known.get(key)
    if (!answer) known.set(key, (answer = { value: compute(key) }))
    return answer.value
  }
}
