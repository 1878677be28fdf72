/*
 * Plays the outside accounts of a user for tests. `signIn` and `withKey` bring a service to the
 * connected state, and `openAccounts` answers requests to the mail, calendar, Page and issue hosts
 * from one `Accounts` object. The test holds that same object: it fills in what the accounts
 * contain and reads there what was sent or changed. It has to be opened before the code under test
 * asks those hosts.
 */
import { addKey, asJson, askServer } from '#connectors/ask-service'
import { changeConnector } from '#connectors/records'
import type { AskedOutside, OutsideWorld } from '../../../tests/support/outside-world'

/** Signs in at the provider that the server plays itself. It takes `TEST_SIGN_IN`. */
export async function signIn(service: string, provider = 'google'): Promise<void> {
  // Three steps that need each other: the start gives the address to open, the answer there
  // redirects, and the parameters of that redirect complete the sign-in.
  const wanted = { provider, service, scopeLevel: 'write', state: 's'.repeat(43) }
  const begun = await askServer('/api/auth/oauth/start', asJson(wanted))
  const form = { 'Content-Type': 'application/x-www-form-urlencoded' }
  const back = await fetch(String(begun.body?.launch_url), { method: 'POST', headers: form, body: 'answer=allow' })
  // Without a `Location` header `new URL` throws, so a refused sign-in fails here and not later in
  // the test.
  const { searchParams } = new URL(back.headers.get('Location')!)
  await askServer('/api/auth/oauth/complete', asJson(Object.fromEntries(searchParams)))
  changeConnector(service, { state: 'connected', email: `test@${provider}.example`, scopeLevel: 'write' })
}

/**
 * Unlike `signIn`, this leaves `email` and `scopeLevel` unset. For the service 'github' the key is
 * `key-of-github-1234`.
 */
export async function withKey(service: string): Promise<void> {
  await addKey(service, `key-of-${service}-1234`)
  changeConnector(service, { state: 'connected' })
}

/**
 * `text` is needed even beside `html`: the snippet and the word search read it, while the body
 * prefers `html`.
 */
interface Mail {
  id: string
  from: string
  subject: string
  text: string
  /** As most mails come. */
  html?: string
  /**
   * In milliseconds, while the bounds of a mail query come in seconds.
   */
  at: number
  /**
   * Only `false` takes a mail out of the primary category; leaving it out counts as primary.
   */
  isPrimary?: boolean
  /**
   * Spread over the built ones, so a `Subject` given here replaces `subject`.
   */
  headers?: Record<string, string>
}

/** What the user's accounts hold, and what was sent through them. */
export interface Accounts {
  mails: Mail[]
  /**
   * Mails and Page messages share this list in the order of sending: mails as the whole decoded
   * message, Page messages as bare text.
   */
  sent: string[]
  /** What is sent arrives, and its answer is lost. */
  breaks?: boolean
  /** Of the one Page, Lake Bakery. */
  talks: {
    /**
     * `said` runs from newest to oldest. Whatever `by` isn't the Page's id is shown as coming from
     * `with`.
     */
    id: string
    with: { id: string; name: string }
    said: { id: string; by: string; text: string; at: number }[]
  }[]
  /** `calendar` names one of the others, for what isn't in the user's own. */
  events: { id?: string; summary: string; start: object; calendar?: string; attendees?: object[]; organizer?: object }[]
  calendars: string[]
  /** Of them, what can't be read just now. */
  silent: string[]
  issues: { title: string; html_url: string; updated_at: string; comments: number }[]
}

const page = { id: '500', name: 'Lake Bakery', access_token: 'key-of-the-page' }

/** Services as they are documented, over a small store: what they don't take is refused. */
export function openAccounts(world: OutsideWorld): Accounts {
  // The handlers take the lists out of this object at each request, so a test may change or
  // replace them, or set `breaks`, at any time.
  const accounts: Accounts = { mails: [], sent: [], talks: [], events: [], calendars: [], silent: [], issues: [] }
  world.says('gmail.googleapis.com', (asked) => gmail(asked, accounts))
  world.says('graph.facebook.com', (asked) => facebook(asked, accounts))
  world.says('www.googleapis.com', (asked) => calendar(asked, accounts))
  world.says('api.github.com', ({ path, query }) =>
    path === '/search/issues' && query.q?.startsWith('involves:@me updated:')
      ? { total_count: accounts.issues.length, items: accounts.issues }
      : { status: 422, text: '{}' },
  )
  return accounts
}

function gmail({ method, path, query, body }: AskedOutside, { mails, sent }: Accounts) {
  const own = '/gmail/v1/users/me'
  if (method === 'POST' && path === `${own}/messages/send`) {
    sent.push(Buffer.from(String(body.raw), 'base64url').toString())
    return { id: `s${sent.length}`, threadId: String(body.threadId ?? 't') }
  }
  // Looked up before the list, since the path of a single mail would otherwise end in the 404
  // below.
  const one = mails.find(({ id }) => path === `${own}/messages/${id}`)
  if (one) {
    const about = { Subject: one.subject, From: one.from, 'Message-ID': `<${one.id}@lake.example>`, ...one.headers }
    const headers = Object.entries(about).map(([name, value]) => ({ name, value }))
    const text = { data: Buffer.from(one.html ?? one.text).toString('base64url') }
    const payload = { mimeType: one.html ? 'text/html' : 'text/plain', headers, body: text }
    return { id: one.id, threadId: `t${one.id}`, internalDate: String(one.at), snippet: one.text, payload }
  }
  if (path !== `${own}/messages`) return { status: 404 }
  if (query.q?.includes('in:sent')) return { messages: [] }
  // A missing bound becomes NaN. Comparisons with NaN are false and the filter negates them, so
  // such a bound shuts nothing out. `after` is inclusive, `before` is not.
  const [after, before] = ['after', 'before'].map((name) =>
    Number(new RegExp(`${name}:(\\d+)`).exec(query.q ?? '')?.[1]),
  )
  // "from:anna", "from:(anna lee)" and "{from:(anna) to:(anna)}"
  const people = /\{?(?:from|to):(?:\(([^)]+)\)|(\S+))(?: to:\([^)]+\)\})?/i
  // Names in brackets land in the first group, a bare one in the second. "from:(anna lee)" leaves
  // `word` unset, so it falls back to "anna lee".
  const [, name, word = name] = people.exec(query.q ?? '') ?? []
  const from = word?.toLowerCase()
  const id = /rfc822msgid:(\w+)@/.exec(query.q ?? '')?.[1]
  // The people go first, or "from:(anna lee) invoice" would leave "lee)" as a word to search. Here
  // only "invoice" remains; other terms with a colon are dropped.
  const words = (query.q ?? '')
    .replace(people, '')
    .toLowerCase()
    .split(/\s+/)
    .filter((word) => word && !word.includes(':'))
  const found = mails.filter(
    (mail) =>
      !(mail.at < after! * 1000) &&
      !(mail.at >= before! * 1000) &&
      (!from || mail.from.toLowerCase().includes(from)) &&
      (!id || mail.id === id) &&
      words.every((word) => `${mail.from} ${mail.subject} ${mail.text}`.toLowerCase().includes(word)) &&
      (mail.isPrimary !== false || !query.q?.includes('category:primary')),
  )
  // Newest first and ids alone, so the caller has to fetch each mail. `filter` made a new array,
  // so sorting leaves the test's own order alone.
  return { messages: found.sort((one, other) => other.at - one.at).map(({ id }) => ({ id })) }
}

function calendar({ method, path, query, body }: AskedOutside, { events, calendars, silent }: Accounts) {
  if (path === '/calendar/v3/users/me/calendarList') {
    const others = calendars.map((summary) => ({ id: `${summary}@group.example`, summary, selected: true }))
    return {
      items: [{ id: 'test@google.example', summary: 'test@google.example', primary: true, selected: true }, ...others],
    }
  }
  const [, place = '', id] =
    /^\/calendar\/v3\/calendars\/([^/]+)\/events(?:\/(.+))?$/.exec(decodeURIComponent(path)) ?? []
  const name = place.replace('@group.example', '')
  // Stands before everything else, so a silent calendar refuses writing as well as reading.
  if (silent.includes(name)) return { status: 500, text: '{}' }
  const own = events.filter((event) => (event.calendar ?? 'primary') === name)
  // Without the check of `id`, a request for the list would match an event that has none,
  // undefined being equal to undefined.
  const one = own.find((event) => id && event.id === id)
  if (method === 'POST' && place && !id) {
    const { summary, start } = body as Accounts['events'][number]
    const where = name === 'primary' ? {} : { calendar: name }
    events.push({ id: `event_with_a_long_id_${events.length}`, summary, start, ...where })
    // A copy, so `htmlLink` is in the answer but not in the stored event.
    return { ...events.at(-1), htmlLink: 'https://calendar.google.com/e' }
  }
  // Merges in place and one level deep: a new `start` replaces the old one whole.
  if (method === 'PATCH' && one) return Object.assign(one, body)
  if (method === 'DELETE' && one) {
    events.splice(events.indexOf(one), 1)
    return { status: 204 }
  }
  if (one) return one
  const isKnown = name === 'primary' || calendars.includes(name)
  if (!isKnown || id || (query.timeMin && !Date.parse(query.timeMin))) return { status: 404 }
  const words = query.q?.toLowerCase() ?? ''
  // Takes the first value of `start`, so `date` or `dateTime` has to come before a time zone.
  // Missing bounds give NaN and let everything through, as with mails.
  const isWithin = ({ start }: { start: object }) => {
    const at = Date.parse(Object.values(start)[0])
    return !(at < Date.parse(query.timeMin ?? '')) && !(at >= Date.parse(query.timeMax ?? ''))
  }
  // Without a query `words` is empty, and every summary includes the empty string.
  const items = own.filter((event) => isWithin(event) && event.summary.toLowerCase().includes(words))
  return { timeZone: 'UTC', items }
}

function facebook({ method, path, query, body, headers }: AskedOutside, { talks, sent, breaks }: Accounts) {
  // Drops the empty piece before the first slash and the version: "/v1/me/accounts" becomes "me"
  // and "accounts".
  const [, , ...steps] = path.split('/')
  const isPage = headers.authorization === `Bearer ${page.access_token}`
  // Answered before the Page's key is checked, because this is where the caller gets that key.
  if (steps.join('/') === 'me/accounts') return { data: [page] }
  if (steps[0] !== page.id) return { status: 404 }
  if (steps.length === 1) return page
  if (!isPage) return { status: 403 }
  if (steps[1] === 'messages' && method === 'POST') {
    const { recipient, message } = body as { recipient: { id: string }; message: { text: string } }
    const talk = talks.find((one) => one.with.id === recipient.id)
    if (!talk || body.messaging_type !== 'RESPONSE') return { status: 400 }
    // Noted before `breaks` is looked at, so a test can see that the message went out though its
    // answer was lost.
    sent.push(message.text)
    if (breaks) return { behaves: 'breaks' as const }
    // Put in front to keep the newest first. `sent` has already grown, so the first message sent
    // is "m1".
    talk.said.unshift({ id: `m${sent.length}`, by: page.id, text: message.text, at: Date.now() })
    return { recipient_id: recipient.id, message_id: `m${sent.length}` }
  }
  if (steps[1] !== 'conversations' || query.platform !== 'messenger') return { status: 400 }
  // Times lose their fraction and get a numeric offset: "10:00:00.250Z" becomes "10:00:00+0000".
  return {
    data: talks.map(({ id, with: other, said }) => ({
      id,
      participants: { data: [other, { id: page.id, name: page.name }] },
      messages: {
        data: said.map(({ id, by, text, at }) => ({
          id,
          message: text,
          from: by === page.id ? { id: page.id, name: page.name } : other,
          created_time: new Date(at)
            .toISOString()
            .replace('.000Z', '+0000')
            .replace(/\.\d+Z/, '+0000'),
        })),
      },
    })),
  }
}
