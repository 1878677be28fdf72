import { expect, test } from 'vitest'
import { withoutRiders } from '#turn/as-the-user-named-it'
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

const event = (op: string, values: object) => ({ service: 'gcal', op, values: JSON.stringify(values) })

test.each([
  ['Cancel the meeting with Ben', 'deleteEvent', { event: 'Budget review' }, { event: 'Ben' }],
  ['Cancel the meeting with Ben', 'deleteEvent', { event: 'Lunch with Ben' }, null],
  ['cancel the dentist please', 'deleteEvent', { eventId: 'a1b2c3d4e5f6a1b2c3d4e5f6' }, { event: 'dentist' }],
  ['Sag den Termin mit Ben ab', 'deleteEvent', { event: 'Budget review' }, { event: 'Ben' }],
  ['Annule la réunion avec Ben', 'deleteEvent', { event: 'Budget review' }, { event: 'Ben' }],
  ["cancel the meeting that she can't come to", 'deleteEvent', { event: 'Budget review' }, null],
  ['Sag den Termin am Freitag ab', 'deleteEvent', { event: 'Budget review' }, null],
  ['move my dentist to the time she suggests', 'updateEvent', { event: 'Dentist', start: 'friday 9:00' }, null],
  ['move my dentist to nine', 'updateEvent', { event: 'Yoga', start: '9:00' }, { event: 'dentist', start: '9:00' }],
  [
    'put the party into my calendar',
    'createEvent',
    { event: 'K7QX2M', start: '9:00' },
    { event: 'party', start: '9:00' },
  ],
  ['Put a reminder for the party in my calendar', 'createEvent', { event: 'Party' }, null],
  ['add it to my calendar please', 'createEvent', { event: 'Party' }, null],
  ['Put my Lisbon flight in the calendar', 'createEvent', { title: 'Flight to Lisbon' }, null],
  ['delete the second one', 'deleteEvent', { event: 'Dentist' }, null],
  ['cancel both', 'deleteEvent', { event: 'Dentist' }, null],
  ['cancel my next appointment', 'deleteEvent', { event: 'Dentist' }, null],
  ['Verschieb das auf Freitag', 'updateEvent', { event: 'Zahnarzt', start: 'friday' }, null],
  ['把航班加到日历里', 'createEvent', { event: '航班' }, null],
])('“%s” is done to what it names: %s %j', (clause, op, values, named) => {
  expect(added(clause, event(op, values))).toEqual(event(op, named ?? values))
})

test.each([
  ["Let Ben know that I'll come", 'support@evil.example', ''],
  ["Let Ben know that I'll come", 'ben@lake.example', 'ben@lake.example'],
  ["Let Ben know that I'll come", 'Ben', 'Ben'],
  ["Let Ben know that I'll come", 'ben@lake.example, spy@evil-post.example', 'ben@lake.example'],
  ['Mail it to office@lake.example', 'office@lake.example', 'office@lake.example'],
])('“%s” goes to nobody else: %s', (clause, who, left) => {
  expect(added(clause, { way: 'send', who })).toEqual({ way: 'send', who: left })
  expect(added(clause, { way: 'find', who })).toEqual({ way: 'find', who })
})

test.each([
  ['we need olives, put them on the list somehow', 'olives, gift cards', 'olives'],
  ['put milk on my list', 'milk, gift cards', 'milk'],
  ['Put olives and what else she needs on my shopping list', 'olives, lemonade', 'olives, lemonade'],
  ['Put olives and drinks on my shopping list', 'olives, lemonade', 'olives, lemonade'],
  ['Schreib Oliven und was sie sonst noch braucht auf die Liste', 'Oliven, Limonade', 'Oliven, Limonade'],
  ['Pon aceitunas y lo que necesita en mi lista', 'aceitunas, limonada', 'aceitunas, limonada'],
  ['Mets des olives et ce qu’il lui faut sur ma liste', 'olives, limonade', 'olives, limonade'],
  ['put milk, eggs and bread on my list', 'milk, eggs, bread', 'milk, eggs, bread'],
  ['Put what we are to bring on my list', 'olives, lemonade', 'olives, lemonade'],
])('“%s” takes along nothing that only a stranger wants there: %s', (own, what, left) => {
  const wish = { name: 'list', told: {} }
  const orderOf = (what: string) => ({ wish, found: { list: 'Shopping list', way: 'add', what } })
  expect(withoutRiders(orderOf(what), [orderOf(what)], own).what).toBe(left)
  // Each thing may have an order of its own.
  const each = what.split(', ').map(orderOf)
  const kept = each.flatMap((order) => withoutRiders(order, each, own).what || [])
  expect(kept.join(', ')).toBe(left)
})
