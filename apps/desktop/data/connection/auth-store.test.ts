/*
 * Checks how the sign-in store decides whose account counts, when a late answer may still replace
 * the state, and which cached queries leave with an account. The store is shared by the whole
 * module, so the tests set the state they start from.
 */
import type { AuthState } from '@orvenix/model/sign-in'
import { QueryClient } from '@tanstack/react-query'
import { expect, test } from 'vitest'
import { acceptAuthSnapshot, cloudAccountId, resetCloudAccountCache, useAuthStore } from './auth-store.ts'

const signedIn = (subject: string, mode: AuthState['mode'] = 'tallvine'): AuthState => ({
  mode,
  status: 'signed_in',
  principal: { subject },
})
const current = () => useAuthStore.getState().state

test('the account is that of the cloud, if one is signed in', () => {
  expect(
    [null, signedIn('ada'), signedIn('ada', 'local'), { ...signedIn('ada'), status: 'signed_out' as const }].map(
      cloudAccountId,
    ),
  ).toEqual(['', 'ada', '', ''])
})

test('an answer that a newer state has overtaken is dropped', () => {
  const cache = new QueryClient()
  useAuthStore.getState().setState(signedIn('ada'))
  const before = current()
  // Equal content keeps the old object in the store, so `before` is still identical to it and
  // bob's answer is taken.
  useAuthStore.getState().setState(signedIn('ada')) // says nothing new
  expect(acceptAuthSnapshot(cache, before, signedIn('bob'))).toBe(true)
  expect([current(), cache.getQueryData(['auth'])]).toEqual([signedIn('bob'), signedIn('bob')])
  // The store now holds bob's record, which is not `before`: eve comes too late.
  expect(acceptAuthSnapshot(cache, before, signedIn('eve'))).toBe(false)
  expect(current()).toEqual(signedIn('bob'))
})

test('what was read for an account goes with it', () => {
  const cache = new QueryClient()
  const keys = [
    ['cloud', 'status', 'http://core', 'ada'],
    ['project-share', 'http://core', 'p', 'ada'],
    ['cloud', 'status', 'http://core', 'bob'],
    ['project', 'ada'],
  ]
  for (const key of keys) cache.setQueryData(key, 1)
  const left = () => keys.filter((key) => cache.getQueryData(key))
  resetCloudAccountCache(cache, signedIn('ada'), { ...signedIn('ada'), dashboardUrl: 'https://x' })
  // The record differs but the subject is still ada, so nothing is dropped.
  expect(left()).toEqual(keys)
  resetCloudAccountCache(cache, signedIn('ada'), signedIn('bob'))
  // Only the first two go. The third ends in bob, and `project` is not account data although its
  // key ends in ada.
  expect(left()).toEqual(keys.slice(2))
})
