/*
 * Checks which personal details count as told to a site, and when passing them on needs a question
 * first. The first test feeds `noteGiven` typed fields and the clue of a request, then reads
 * `task.given`. The second keeps one job through a run of `givesThemAway` and `noteGiven` calls,
 * so their order matters: each relies on what `job.known` holds by then.
 */
import { expect, test } from 'vitest'
import type { Job } from '#browser/run/one-run'
import { givesThemAway, noteGiven } from '#browser/run/told-on-the-way'
import { offer } from '#core/late'
import type { HeldSending } from '#rules/wire/live-view-routes'

type Filled = (readonly [string, string])[]

test.each<[string, Filled, string, string[]]>([
  [
    'a number without its blanks',
    [
      ['Nome', 'Ada Neri'],
      ['Telefono', '347 555 0192'],
    ],
    'Sent: POST brenta.example/lead\nt: +393475550192',
    ['347 555 0192'],
  ],
  ['a name alone, in any language', [['Jméno', 'Jan Malý']], 'Sent: POST x.example/s\nj: Jan Malý', ['Jan Malý']],
  ['in an address', [['E-mail', 'ann@lee.example']], 'Sent: GET x.example/s\nm: ann@lee.example', ['ann@lee.example']],
  ['but not what is only looked for', [['Destination', 'New York']], 'Sent: GET x.example/s\nq: New York', []],
  [
    'nor the text of an ad',
    [['Text of your ad', 'Sofa, nearly new']],
    'Sent: POST x.example/s\na: Sofa, nearly new',
    [],
  ],
  ['nor what only stands on the page', [['Name', 'Ann Lee']], 'Typed before: Name: Ann Lee\nSent: GET x.example/s', []],
])('the report knows what was told of the user on the way: %s', (_, filled, clue, given) => {
  // Only `task.filled` is read here, hence the cast. The text comes back as it was typed, “347 555
  // 0192”, though the request carried “+393475550192”.
  const job = { task: { filled } } as unknown as Job
  noteGiven(job, { clue } as HeldSending)
  expect(job.task.given?.map(({ text }) => text) ?? []).toEqual(given)
})

test.each([
  ['is passed on as the answer hangs on it', 'no yes', false],
  ['is passed on after a yes', 'yes no', true],
])('what %s is no news to that site, and nobody reads or is asked about it again', async (_, answer, isAgreed) => {
  // Counts the questions put to the model, so that a silent repeat can be told from a second “no”.
  let asked = 0
  offer({
    async askAfterTalk() {
      asked += 1
      return answer
    },
  })
  const filled = [
    ['Name', 'Ann Lee'],
    ['Telephone', '0770 900 321'],
  ]
  const task = { instruction: 'When does my parcel come?', filled }
  const job = { task, chat: {}, run: { stop: new AbortController() } } as unknown as Job
  const held = (to: string) => ({ clue: `Sent: POST ${to}/find\nt: 0770 900 321` }) as HeldSending
  // `isGivenAway` ends it before the model is asked, so `asked` is still 0 afterwards.
  expect(await givesThemAway(job, { ...held('maps.example'), isGivenAway: 'perhaps' })).toBe(false)
  // Nobody is reached by a name alone.
  expect(await givesThemAway(job, { clue: 'Sent: POST post.example/find\nn: Ann Lee' } as HeldSending)).toBe(false)
  expect(await givesThemAway(job, held('post.example'))).toBe(isAgreed)
  noteGiven(job, held('post.example'), isAgreed)
  expect([await givesThemAway(job, held('post.example')), asked]).toEqual([false, 1])
  // What is known is kept by site and text together: the same number bound for another host is
  // news again, and `asked` goes to 2.
  expect([await givesThemAway(job, held('other.example')), asked]).toEqual([isAgreed, 2])
  // After a yes the number is kept in `job.known` alone, so the report has nothing to tell.
  expect(job.task.given?.length ?? 0).toBe(isAgreed ? 0 : 1)
})
