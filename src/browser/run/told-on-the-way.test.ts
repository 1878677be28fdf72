import { expect, test } from 'vitest'
import type { Job } from '#browser/run/one-run'
import { noteGiven } from '#browser/run/told-on-the-way'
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
  ['nor what only stands on the page', [['Name', 'Ann Lee']], 'Typed before: Name: Ann Lee\nSent: GET x.example/s', []],
])('the report knows what was told of the user on the way: %s', (_, filled, clue, given) => {
  const job = { task: { filled } } as unknown as Job
  noteGiven(job, { clue } as HeldSending)
  expect(job.task.given?.map(({ text }) => text) ?? []).toEqual(given)
})
