/*
 * Runs offerArchive on small replies and compares the whole result, so a field set by mistake
 * fails as well.
 */
import { expect, test } from 'vitest'
import type { Answer } from '#chats/message'
import { offerArchive } from '#turn/finish-reply'

test.each<[string, Partial<Answer>, Partial<Answer>]>([
  ['Zip it and call it Orbit', {}, { wantsZip: true, projectZipName: 'Orbit' }],
  ['Give me the code as a zip', {}, { wantsZip: true }],
  ['Give me the code as a zip', { zipName: 'a.zip' }, { zipName: 'a.zip' }],
  ['What is a zip file?', {}, {}],
])('after "%s" a reply with %o has %o', (text, fields, expected) => {
  const answer: Answer = { role: 'assistant', content: '', ts: 1, ...fields }
  offerArchive({ answer, text })
  // toEqual passes over undefined keys, so the second row holds although projectZipName is set to
  // undefined.
  expect(answer).toEqual({ role: 'assistant', content: '', ts: 1, ...expected })
})
