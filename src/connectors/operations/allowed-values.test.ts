/*
 * Checks `fitted` from both sides: inputs that it passes on, mended where needed, and inputs that
 * it refuses by name. The first table runs in the zone of Los Angeles, so that a day and its
 * bounds in UTC differ; the second runs in UTC.
 */
import { expect, test } from 'vitest'
import { fitted } from './allowed-values'

// In May this zone is seven hours behind UTC, so May 1 ends at 06:59:59Z on May 2. On 2026-11-01
// the clocks go back, and the day's end is reckoned with eight hours: 07:59:59Z.
test.each([
  ['github', { repo: 'ann/lakes', number: '#12', per_page: 100 }, { repo: 'ann/lakes', number: '12', per_page: '50' }],
  ['github', { repo: 'lakes', path: '/docs/a b.md', state: 'OPEN' }, { path: 'docs/a b.md', state: 'open' }],
  ['github', { path: '/', name: 'kind: bug 🐛', q: 'ice\nsnow' }, { path: '/', name: 'kind: bug 🐛', q: 'ice snow' }],
  // Of a day, the evening belongs to it as well, wherever the user is.
  ['ticketmaster', { startDateTime: '2026-05-01' }, { startDateTime: '2026-05-01T07:00:00Z' }],
  ['ticketmaster', { endDateTime: '2026-05-01' }, { endDateTime: '2026-05-02T06:59:59Z' }],
  ['ticketmaster', { endDateTime: '2026-05-01 18:30' }, { endDateTime: '2026-05-02T01:30:00Z' }],
  ['ticketmaster', { endDateTime: '2026-05-01 18:30Z' }, { endDateTime: '2026-05-01T18:30:00Z' }],
  ['calendly', { to: '2026-11-01' }, { to: '2026-11-02T07:59:59Z' }],
  ['instagram', { since: 1_777_593_600 }, { since: '2026-05-01T00:00:00Z' }],
  ['printify', { page: 12 }, {}],
  ['box', { file_extensions: ['.PDF', 'docx'], type: '' }, { file_extensions: 'pdf,docx', type: '' }],
  ['hootsuite', { state: 'sent', socialProfileIds: '12, 13' }, { state: 'SENT', socialProfileIds: '12,13' }],
  ['gcal', { timeMin: '2026-05-01 09:30', timeMax: '2026-05-02T00:00:00.000Z', calendarId: 'Family' }, {}],
  ['asana', { limit: 100 }, { limit: 100 }],
  ['dropbox', { path: '/Taxes/2026.pdf' }, { path: '/Taxes/2026.pdf' }],
])('%s gets %j in the form that it takes', (service, given, right) => {
  // The third column holds only what changes; `{}` means that all stays as given, numbers
  // included.
  expect(fitted(service, given, 'America/Los_Angeles')).toEqual({ params: { ...given, ...right } })
})

// `quantity` is refused at 12, whereas `per_page` above is cut from 100 to 50: `upTo` rejects what
// `count` lowers.
test.each([
  ['github', { owner: 'ann', repo: 'https://github.com/ann/lakes' }, 'repo'],
  ['github', { owner: '..', repo: 'lakes' }, 'owner'],
  ['github', { path: 'docs/../../user' }, 'path'],
  ['github', { number: 'the last one' }, 'number'],
  ['github', { number: { id: 12 } }, 'number'],
  ['gcal', { timeMin: 'tomorrow' }, 'timeMin'],
  ['ticketmaster', { startDateTime: '2026-13-01' }, 'startDateTime'],
  ['ticketmaster', { startDateTime: '2026-05-01 25:00' }, 'startDateTime'],
  ['ticketmaster', { quantity: 12 }, 'quantity'],
  ['ticketmaster', { countryCode: 'Austria' }, 'countryCode'],
  ['flightaware', { entityType: 'airport' }, 'entityType'],
])('%s is never asked with %j', (service, given, wrong) => {
  // `takes` is read in the middle of a sentence, so it has to begin with a letter or digit.
  expect(fitted(service, given, 'UTC')).toMatchObject({ wrong, takes: expect.stringMatching(/^\w/) })
})
