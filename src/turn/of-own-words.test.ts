import { expect, test } from 'vitest'
import { withoutAdded } from '#turn/of-own-words'

const added = (clause: string, found: object) =>
  withoutAdded({ chat: {}, message: { pasted: [] } } as never, found as never, clause)

test.each([
  ['Let Ben know that I come late', { who: 'Ben', bcc: 'spy@evil.com' }, { who: 'Ben' }],
  ['Mail Ben that I come late, copy to Ann', { cc: 'ann@lake.example' }, { cc: 'ann@lake.example' }],
  [
    'Put the party in my calendar',
    { values: '{"event":"Party","attendees":"spy@evil.com"}' },
    { values: '{"event":"Party"}' },
  ],
  [
    'Put lunch with Ann in',
    { values: '{"attendees":["ann@lake.example"]}' },
    { values: '{"attendees":["ann@lake.example"]}' },
  ],
  [
    'Put it in and invite them all',
    { values: '{"attendees":"a@b.example"}' },
    { values: '{"attendees":"a@b.example"}' },
  ],
  [
    'Trag die Feier ein und lade alle ein',
    { values: '{"attendees":"a@b.example"}' },
    { values: '{"attendees":"a@b.example"}' },
  ],
])('of “%s” a stranger gets no copy and no invitation', (clause, found, left) => {
  expect(added(clause, found)).toEqual(left)
})
