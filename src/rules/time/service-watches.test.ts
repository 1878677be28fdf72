import { expect, test } from 'vitest'
import { newsIn, type ServiceWatch, standOf } from '#rules/time/service-watches'

const mail = (id: string, subject: string) => ({ id, subject, from: 'Ben Ott <ben@x.example>', date: 'now' })
const flight = (more: object) => ({ flights: [{ ident: 'KQ100', status: 'Scheduled', gate_origin: 'A1', ...more }] })

test.each<[string, ServiceWatch['change'], unknown, unknown, string]>([
  [
    'a new mail',
    'any',
    { messages: [mail('1', 'Hi')] },
    { messages: [mail('2', 'Rent'), mail('1', 'Hi')] },
    'Ben Ott: Rent',
  ],
  ['a mail that was deleted', 'any', { messages: [mail('1', 'Hi')] }, { messages: [] }, ''],
  [
    'a closed issue',
    'any',
    { state: 'open', updated_at: '1' },
    { state: 'closed', updated_at: '2' },
    'state: open → closed',
  ],
  ['a time alone', 'any', { state: 'open', updated_at: '1' }, { state: 'open', updated_at: '2' }, ''],
  ['another gate', 'flight', flight({}), flight({ gate_origin: 'B7' }), 'Gate: A1 → B7'],
  ['two minutes late', 'flight', flight({}), flight({ departure_delay: 120 }), ''],
  ['an hour late', 'flight', flight({}), flight({ departure_delay: 3600 }), 'Delay: 60 minutes'],
  ['a cancelled flight', 'flight', flight({ cancelled: false }), flight({ cancelled: true }), 'Cancelled: yes'],
  ['a job that is done', 'status', { status: 'running', at: 1 }, { status: 'done', at: 2 }, 'Status: running → done'],
])('%s', (_, change, before, now, expected) => {
  const [former, latest] = [before, now].map((result) => standOf({ change }, result))
  expect(newsIn({ label: 'it', change }, former!, latest!)).toBe(expected && `News from it\n${expected}`)
})
