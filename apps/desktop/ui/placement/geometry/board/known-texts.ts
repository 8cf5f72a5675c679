const texts = new WeakMap<object, string>()

/**
 * The JSON text of a tree, or of something else that no edit ever changes. Trees are nearly all of a session, so each is turned
 * into text once.
 */
export function textOf<Value extends object>(value: Value, write: (value: Value) => string = JSON.stringify): string {
  const text = texts.get(value) ?? write(value)
  texts.set(value, text)
  return text
}

/** Reads such a text, which is known then when it is to be written again. */
export function valueOf<Value extends object>(text: string): Value {
  const value = JSON.parse(text) as Value
  texts.set(value, text)
  return value
}
