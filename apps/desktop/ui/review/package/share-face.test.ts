/*
 * Checks which face the share button gets for each standing, above all which fact wins when
 * several are given.
 */
import { expect, test } from 'vitest'
import { shareFace, type ShareStanding } from './share-face.ts'

/**
 * Nothing is known yet, which means loading. The rows change single fields of it.
 */
const asked: ShareStanding = { isContribution: false, visibility: undefined, failure: null }

// A failure wins over a visibility that is known, and being a contribution wins over a failure.
test.each<[ShareStanding, [state: string, name: string, text: string]]>([
  [asked, ['loading', 'Sharing settings · Checking…', 'Share']],
  [{ ...asked, visibility: 'private' }, ['private', 'Sharing settings · Private', 'Share']],
  [{ ...asked, visibility: 'unlisted' }, ['unlisted', 'Sharing settings · Shared', 'Shared']],
  [{ ...asked, visibility: 'restricted' }, ['restricted', 'Sharing settings · Shared', 'Shared']],
  [{ ...asked, visibility: 'private', failure: {} }, ['unavailable', 'Sharing settings · Unavailable', 'Share']],
  [{ ...asked, failure: { code: 'cloud_signed_out' } }, ['unavailable', 'Share project', 'Share']],
  [
    { ...asked, isContribution: true, failure: {} },
    ['contribution', 'Sharing settings · Shared board copy', 'Publish'],
  ],
])('%o', (standing, face) => {
  // The tooltip and the icon aren't compared.
  const { state, name, text } = shareFace(standing)
  expect([state, name, text]).toEqual(face)
})
