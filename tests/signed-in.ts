import { useAuthStore } from '../apps/desktop/data/connection/auth-store.ts'

/** Signs somebody in on the page, once it is drawn: it begins without an account. */
export const signIn = (subject: string): void =>
  useAuthStore.getState().setState({ mode: 'tallvine', status: 'signed_in', principal: { subject } })
