/*
 * Runs publishing and taking back against a stubbed fetch that logs what it is asked and hands out
 * share ids. Each test starts with a fresh store and one idea whose body holds an email address,
 * so a test that wants to get past the check has to rewrite the body first. Setting isOnline to
 * false makes each request fail.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Idea } from '#core/records'
import { state } from '#core/state'
import { publicAddress, publishIdea, unpublishIdea } from '#memory/goals/idea-publishing'
import { createIdea105, writeIdea } from '#memory/goals/ideas'
import { useDeployment } from '#relay/deployment'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

const asked: string[] = []
let isOnline = true
let idea: Idea

beforeEach(() => {
  freshState()
  openPage()
  asked.length = 0
  isOnline = true
  useDeployment({ relay: 'https://relay.example', token: '', origin: '', liveView: '' })
  vi.stubGlobal('fetch', async (address: string, { method, body = '' }: { method: string; body?: string }) => {
    // Thrown before the request is logged, so asked holds only what got through.
    if (!isOnline) throw new TypeError('offline')
    asked.push([method, address, body].filter(Boolean).join(' '))
    // The id follows from the length of the log: the first request gives 1 + 1, so abcdefghij12,
    // and the second abcdefghij13. Two copies can thus be told apart.
    return Response.json({ ok: true, id: `abcdefghij1${asked.length + 1}` })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  idea = createIdea105(state.ideas105, { title: 'Kite club', body: 'Every Sunday. Ask ann@mail.example' }, 1)!
})

test('an idea is public from its check until it is taken back', async () => {
  expect(await publishIdea(idea.id)).toContain('it contains an email address')
  // The check refuses before anything is sent, hence the empty log.
  expect([asked, idea.status]).toEqual([[], 'rejected'])
  writeIdea(idea, { title: idea.title, body: 'Every Sunday.' })
  expect([idea.status, idea.rejectReason]).toEqual(['read', ''])
  expect(await publishIdea(idea.id)).toBe('')
  expect(asked).toEqual([
    'POST https://relay.example/share {"title":"Kite club","messages":[{"role":"assistant","content":"Every Sunday."}]}',
  ])
  expect([idea.status, publicAddress(idea)]).toEqual(['published', 'https://relay.example/share/abcdefghij12'])
  isOnline = false
  expect(await unpublishIdea(idea.id)).toBe(false)
  // A failed attempt must keep the address, because the copy can still be read.
  expect(publicAddress(idea)).not.toBe('')
  isOnline = true
  expect(await unpublishIdea(idea.id)).toBe(true)
  expect([idea.status, publicAddress(idea)]).toEqual(['read', ''])
})

test('of two copies that were made at once, the one that the idea does not name is taken back', async () => {
  writeIdea(idea, { title: 'Kite club', body: '' })
  // Both calls look for an address before either has one, so both send a copy. The first answer
  // names the idea; the second finds it public and takes its own copy back. The slice skips the
  // two POSTs.
  expect(await Promise.all([publishIdea(idea.id), publishIdea(idea.id)])).toEqual(['', ''])
  expect([publicAddress(idea), asked.slice(2)]).toEqual([
    'https://relay.example/share/abcdefghij12',
    ['DELETE https://relay.example/share/abcdefghij13'],
  ])
})

test('without a connection nothing is called published', async () => {
  isOnline = false
  writeIdea(idea, { title: 'Kite club', body: '' })
  expect(await publishIdea(idea.id)).toContain('could not be published just now')
  expect(idea.status).toBe('new')
})

test('a full shelf lets go of what was not liked, and of nothing else', () => {
  // 199 ideas and the one from beforeEach fill the 200 places.
  for (let count = 1; count < 200; count += 1) createIdea105(state.ideas105, { title: `Idea ${count}` }, count)
  expect(createIdea105(state.ideas105, { title: 'One more' }, 300)).toBeNull()
  // Only this idea may go: the oldest, Kite club, still stands last afterwards.
  state.ideas105.list[50]!.feedback = 'dislike'
  expect(createIdea105(state.ideas105, { title: 'One more' }, 300)?.title).toBe('One more')
  expect([state.ideas105.list.length, state.ideas105.list.at(-1)!.title]).toEqual([200, 'Kite club'])
})
