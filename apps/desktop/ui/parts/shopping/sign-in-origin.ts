/** The project in whose shopping list somebody went to sign in. Afterwards the list is what they want to see. */
let project: string | null = null

export const signInOrigin = {
  get: () => project,
  set: (projectId: string | null) => void (project = projectId),
}
