/*
 * Checks that former keys added while a pass is under way are sent by that same pass, in order,
 * with the joining mark turned into a flag.
 */
import { expect, test, vi } from 'vitest'
import { useDeployment } from '#relay/deployment'
import { joinFromFormerKey, leaveFormerKey, moveFromFormerKey } from '#relay/former-key'

test('whoever unpairs two devices one right after the other leaves both former codes, each said once', async () => {
  useDeployment({ relay: 'https://home.example/relay', token: '', origin: '', liveView: '' })
  const said: object[] = []
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    said.push(JSON.parse(body))
    await new Promise((next) => setTimeout(next, 20))
    return new Response('{}')
  })
  await Promise.all([
    leaveFormerKey('first'),
    leaveFormerKey('second'),
    moveFromFormerKey(),
    joinFromFormerKey('third'),
  ])
  // The list is empty by now, so this sends nothing. A key left behind would appear as a fourth
  // entry.
  await moveFromFormerKey()
  expect(said).toEqual([
    { former: 'first', joins: false },
    { former: 'second', joins: false },
    { former: 'third', joins: true },
  ])
})
