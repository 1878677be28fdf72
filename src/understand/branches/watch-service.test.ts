/*
 * Checks how an order to watch something becomes a lookup at a connected service, and what is then
 * saved and said. The tables give serviceWatched a sentence and compare the service and search it
 * picks, while the other tests pass its result on to watchService. That one reads the service
 * through the mocked connectorCall, so the answer set beforehand decides whether a watch is kept.
 * What was kept is read back with schedulerMirrorRead20, what was said from the messages of the
 * order's chat.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { askOnce74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import { connectorCall } from '#connectors/ask-service'
import { changeConnector } from '#connectors/records'
import { followPermissions } from '#connectors/use-in-background'
import { deviceDataStore150 } from '#core/device-data'
import { late } from '#core/late'
import { peopleIn } from '#rules/records/mails'
import { isPaused, schedulerMirrorRead20 } from '#schedule/reminders-here'
import type { Asked } from '#talk/given-to-branches'
import { setReading } from '#understand/branches/connections'
import { serviceWatched, watchService } from '#understand/branches/watch-service'
import { freshState } from '../../../tests/support/fresh-state'

// The real modules are spread in first and one function of each is replaced, so the rest of them
// runs as it is.
vi.mock(import('#chats/ask-once'), async (real) => ({ ...(await real()), askOnce74: vi.fn() }))
// A bare vi.fn() returns undefined, and watchService destructures the answer, so a test has to set
// a result before it calls that.
vi.mock(import('#connectors/ask-service'), async (real) => ({ ...(await real()), connectorCall: vi.fn() }))

beforeEach(() => {
  freshState()
  // serviceWatched asks for these states: a repository is watched only while GitHub is connected,
  // and "Anna writes" counts as mail only with a mailbox there. Outlook is left out, so tests that
  // need it connect it themselves.
  for (const service of ['gmail', 'github']) changeConnector(service, { state: 'connected' })
})

/**
 * Without schedule105 the order rests on the user's words alone. Tests that need a model's order
 * set it afterwards.
 */
const asked = (text: string) =>
  ({ text, said: text, chat: newChat(), understanding: { intent: 'schedule_action' } }) as Asked

// Titles are dropped from a sender, and its words are kept up to the first without a capital, but
// at least one: "Frau Anna Smith" becomes from:(Anna Smith), "landlord" stays from:landlord.
// Brackets are needed for several words, since from: would otherwise bind to the first alone. Rows
// with undefined must not be taken for a service, though "WH1000" looks much like a flight number.
test.each([
  ['Watch flight kq 100', 'flightaware', { ident: 'KQ100' }],
  ['Beobachte meinen Flug LH2024', 'flightaware', { ident: 'LH2024' }],
  ['let me know if LH1172 on monday is late', 'flightaware', { ident: 'LH1172' }],
  ['如果航班CA981晚点告诉我', 'flightaware', { ident: 'CA981' }],
  ['Tell me when the WH1000 is below 200', undefined, undefined],
  ['Tell me when there is mail from the landlord', 'gmail', { q: 'from:landlord' }],
  ['Sag mir, wenn eine Mail vom Vermieter kommt', 'gmail', { q: 'from:Vermieter' }],
  ['Tell me when I get mail from Frau Anna Smith', 'gmail', { q: 'from:(Anna Smith)' }],
  ['Tell me about every new mail from now on', 'gmail', { q: 'in:inbox' }],
  ['Tell me when there is a new issue in ann/lakes', 'github', { owner: 'ann', repo: 'lakes' }],
  ['Tell me when https://github.com/ann/lakes has a new issue', 'github', { owner: 'ann', repo: 'lakes' }],
  ['Tell me when there are new issues/PRs on GitHub', 'github', { q: 'involves:@me', sort: 'updated', per_page: 50 }],
  ['Tell me when I get a message on Facebook', 'facebook', {}],
  ['ping me as soon as anna writes', 'gmail', { q: 'from:anna' }],
  ['let me know when my landlord emails me', 'gmail', { q: 'from:landlord' }],
  ['sag mir Bescheid, wenn Anna schreibt', 'gmail', { q: 'from:Anna' }],
  ['Avísame cuando escriba Anna Berg', 'gmail', { q: 'from:(Anna Berg)' }],
  ['Préviens-moi quand Anna Berg écrit', 'gmail', { q: 'from:(Anna Berg)' }],
  ['Avvisami quando scrive Anna Berg', 'gmail', { q: 'from:(Anna Berg)' }],
  ['Notify me when Ben replies', 'gmail', { q: 'from:Ben' }],
  ['Gib mir Bescheid, wenn mein Chef mailt', 'gmail', { q: 'from:Chef' }],
  ['Avísame si me escribe mi casero', 'gmail', { q: 'from:casero' }],
  ['Avísame de correos de María García', 'gmail', { q: 'from:(María García)' }],
  ['Tell me when a mail about the invoice comes', 'gmail', { q: 'in:inbox invoice' }],
  ['Tell me when a flight to Rome is 99 euros', undefined, undefined],
  ['Watch the price of this kettle', undefined, undefined],
])('“%s” looks into %s', (text, service, params) => {
  const watch = serviceWatched(asked(text))
  // serviceWatched returns null where no service is meant, which the optional chaining turns into
  // two undefined values.
  expect([watch?.service, watch?.params]).toEqual([service, params])
})

test.each([
  ['Tell me when Anna Berg writes', 'from:Anna AND from:Berg'],
  ['Sag mir Bescheid, wenn eine Mail vom Vermieter kommt', 'from:Vermieter'],
  ['Tell me about every new mail', ''],
])('who has Outlook alone has its mail watched: “%s”', (text, q) => {
  // Outlook is the main mailbox only while Gmail isn't connected, so the state from beforeEach has
  // to be undone. Its searches take one from: per word, joined by AND, and get no in:inbox.
  changeConnector('gmail', { state: 'attention' })
  changeConnector('outlook', { state: 'connected' })
  expect(serviceWatched(asked(text))).toMatchObject({ service: 'outlook-mail', params: { q } })
})

test('a flight is looked up before it is watched, and its reminder offered', async () => {
  // The origin is an object with a code and the destination a plain string, because flightLine has
  // to read both forms. The far year keeps the departure ahead of now, without which no reminder
  // would be offered.
  const flights = [{ origin: { code: 'NBO' }, destination: 'LHR', scheduled_out: '2099-01-02T08:30:00Z' }]
  vi.mocked(connectorCall).mockResolvedValue({ ok: true, result: { flights } })
  const order = asked('Watch flight KQ100')
  await watchService(order, serviceWatched(order)!)
  const [answer] = order.chat.messages
  expect(answer!.content).toMatch(
    /^Watching flight KQ100 \(NBO → LHR\), departing .* 2, 2099 at \d+:30.*\. I will tell you/,
  )
  // The reminder is set 30 minutes before departure: 08:30 becomes 08:00. The hour is left open
  // because it is written in the user's zone.
  expect(answer!.options104?.options[0]?.text).toMatch(/^Remind me 2099-01-02 \d\d:00: Flight KQ100 leaves$/)
  expect(schedulerMirrorRead20()[0]).toMatchObject({ kind: 'watch', extra: { watch: { op: 'getFlight' } } })
})

test('what is watched already is watched once, however often and in whatever language that is ordered', async () => {
  vi.mocked(connectorCall).mockResolvedValue({ ok: true, result: { messages: [] } })
  // The labels differ by language while the search is the same, so the second order must be
  // answered with the reminder of the first.
  for (const text of ['Tell me when anna@lake.example writes', 'Sag Bescheid, wenn anna@lake.example schreibt']) {
    const order = asked(text)
    order.understanding.schedule105 = { action: 'watch', watchTarget: 'mail, anna@lake.example' }
    await watchService(order, serviceWatched(order)!)
    expect(order.chat.messages.at(-1)!.reminderId).toBe(schedulerMirrorRead20()[0]!.localId)
  }
  expect(schedulerMirrorRead20()).toHaveLength(1)
  // Another sender has to add a watch. This shows that the single one above doesn't come from
  // merging all watches of mail.
  await watchMail('mail', 'Ben', 'Tell me when Ben writes', ['Ben <ben@lake.example>'])
  expect(schedulerMirrorRead20()).toHaveLength(2)
})

test('who has two mailboxes hears of what comes to either, and ends both at once', async () => {
  changeConnector('outlook', { state: 'connected' })
  // Gmail stays connected and comes first; inOtherMailbox adds the same watch for Outlook, with
  // the search rewritten for it.
  const { kept } = await watchMail('mail', 'Anna Berg', 'Tell me when Anna Berg writes', ['Anna <anna@lake.example>'])
  expect(kept).toMatchObject({ service: 'gmail', params: { q: 'from:(Anna Berg)' } })
  const [first, second, ...more] = schedulerMirrorRead20()
  expect(second!.extra!.watch).toMatchObject({ service: 'outlook-mail', params: { q: 'from:Anna AND from:Berg' } })
  // The same extra.set ties the two watches together, and the empty rest proves that no third was
  // saved.
  expect([first!.extra!.set, more]).toEqual([second!.extra!.set, []])
})

/** A watch as a model has ordered it, and what Gmail and the contacts know. */
async function watchMail(site: string, what: string, text: string, mails: string[] = []) {
  // withSender reads these senders: a single owner keeps the search by name, several or none lead
  // to a lookup of the person.
  const messages = mails.map((from, id) => ({ id: `m${id}`, from, subject: 'Hi' }))
  vi.mocked(connectorCall).mockResolvedValue({ ok: true, result: { messages } })
  // serviceWatched and nameAlone split the target at ", ", so the columns must be joined by
  // exactly that.
  const watchTarget = [site, what].join(', ')
  const order = asked(text)
  order.understanding.schedule105 = { action: 'watch', watchTarget }
  const watch = serviceWatched(order)!
  await watchService(order, watch)
  // q is the search before the sender was looked up, kept the watch after it, where an address may
  // have replaced the name. kept is undefined if nothing was saved.
  return {
    said: order.chat.messages.at(-1)!.content,
    q: watch.params.q,
    kept: schedulerMirrorRead20()[0]?.extra?.watch,
  }
}

// "She writes" names nobody, so the name comes from the order: of "mail, Anna" the first column
// holds only a word for mail and drops out, which leaves Anna. In "mail about rent" the rest has
// no capital and isn't taken for a name, so the whole inbox is watched.
test.each([
  ['mail', 'Anna', 'ping me as soon as she writes', 'from:Anna'],
  ['mail: Anna Berg', '', 'Me avise quando ela escrever', 'from:(Anna Berg)'],
  ['mail', 'when Ben replies', 'Notify me when Ben replies', 'from:Ben'],
  ['mail', 'visa', 'Tell me when something about my visa arrives', 'in:inbox visa'],
  ['mail', 'mail about rent', 'Tell me when there is something', 'in:inbox'],
  ['Gmail', 'new mail from landlord', 'let me know when he has answered', 'from:landlord'],
  ['inbox', 'new mail', 'Tell me of each new mail', 'in:inbox'],
])('what a model has written into its order counts: %s | %s', async (site, what, text, q) => {
  expect((await watchMail(site, what, text, ['Anna <a@lake.example>'])).q).toBe(q)
})

test('somebody whom no mail and no contact knows is asked for, and not watched in vain', async () => {
  const text = 'Sag mir Bescheid, wenn eine Mail vom Vermieter kommt'
  expect(await watchMail('Mails', 'vom Vermieter', text)).toMatchObject({
    said: expect.stringMatching(/^Ich finde keine Mail von „Vermieter“/),
    kept: undefined,
  })
  // One sender under that name is enough: the search and the label keep the word the user said,
  // without "Ott".
  const { said } = await watchMail('Mails', 'vom Vermieter', text, ['Vermieter Ott <ott@haus.example>'])
  expect(said).toMatch(/^Ich achte jetzt auf Mails von Vermieter\. Ich sehe jede Stunde nach/)
})

test.each([
  [
    'a shop with many addresses',
    ['Kettles <news@kettles.example>', 'Kettles <orders@kettles.example>'],
    'from:Kettles',
  ],
  ['two people at one provider', ['Anna Lee <anna@gmail.com>', 'Anna Berg <aberg@gmail.com>'], 'from:aberg@gmail.com'],
])('who is meant by a name: %s', async (_, mails, q) => {
  // The answer "1" leads to Anna Berg, the second contact, as the expected address shows. For the
  // shop the search by name must stay, so that mail from either address counts.
  vi.mocked(askOnce74).mockResolvedValue('1')
  const contacts = ['Anna Lee <anna@gmail.com>', 'Anna Berg <aberg@gmail.com>']
    .flatMap(peopleIn)
    .map(({ name, address }) => ({ name, emails: [address] }))
  deviceDataStore150('gcontacts', 'listConnections', {}, contacts)
  const name = mails[0]!.split(' ')[0]!
  const { kept } = await watchMail('mail', name, `Tell me when ${name} writes`, mails)
  expect(kept).toMatchObject({ params: { q } })
})

test('the connecting flight is looked up too, and kept with the watch', async () => {
  const leaves = { KQ100: '2099-01-02T08:30:00Z', KQ210: '2099-01-02T12:00:00Z' }
  // Both flights are looked up by the same operation, so the mock has to answer by flight number.
  vi.mocked(connectorCall).mockImplementation(async (_, __, { ident } = {}) => ({
    ok: true,
    result: { flights: [{ scheduled_out: leaves[ident as keyof typeof leaves] }] },
  }))
  const order = asked('Watch flight KQ100, my connection is KQ210')
  await watchService(order, serviceWatched(order)!)
  expect(order.chat.messages[0]!.content).toContain('if it looks like missing the connection to KQ210')
  // serviceWatched leaves departAt empty for the connection, and watchService fills it in after
  // the second lookup. With no arrival given, the search starts at the first departure: 12:00
  // comes after 08:30 and within 48 hours.
  const connecting = { ident: 'KQ210', departAt: leaves.KQ210 }
  expect(schedulerMirrorRead20()[0]).toMatchObject({ extra: { watch: { connecting } } })
})

test('the connection leaves after the flight has landed, and one that is missed already is named at once', async () => {
  // The connection is sought from the scheduled arrival at 14:00, so the 12:00 departure is out
  // and the one at 19:00 is taken. The estimated arrival at 18:40 leaves 20 minutes to change,
  // which counts as probably missed.
  const flights = {
    KQ100: [
      {
        ...{ scheduled_out: '2099-01-02T08:30Z', scheduled_in: '2099-01-02T14:00Z', estimated_in: '2099-01-02T18:40Z' },
        departure_delay: 5700,
      },
    ],
    KQ210: [{ scheduled_out: '2099-01-02T12:00Z' }, { scheduled_out: '2099-01-02T19:00Z' }],
  }
  vi.mocked(connectorCall).mockImplementation(async (_, __, { ident } = {}) => ({
    ok: true,
    result: { flights: flights[ident as keyof typeof flights] },
  }))
  const order = asked('Beobachte Flug KQ100, mein Anschluss ist KQ210')
  await watchService(order, serviceWatched(order)!)
  // The delay is given in seconds: 5700 are 95 minutes, and 08:30 becomes 10:05.
  expect(order.chat.messages[0]!.content).toContain(
    'Verspätung: 95 Minuten, Abflug um 10:05 UTC. Anschluss KQ210: wohl verpasst.',
  )
  expect(schedulerMirrorRead20()[0]?.extra?.watch).toMatchObject({ connecting: { departAt: '2099-01-02T19:00Z' } })
})

test('what can’t be looked up isn’t watched', async () => {
  // A failed lookup returns before anything is saved, so the list of reminders must stay empty.
  vi.mocked(connectorCall).mockResolvedValue({ ok: false, error: 'not_connected' })
  const order = asked('Watch flight KQ100')
  await watchService(order, serviceWatched(order)!)
  expect(order.chat.messages[0]!.content).toMatch(/^\[FlightAware\]\(vexora:.+ is not connected yet/)
  expect(schedulerMirrorRead20()).toEqual([])
})

test('who turns reading off is read no further, and the watch goes on with it', async () => {
  late.followPermissions = followPermissions
  // Calls of earlier tests are cleared, since the number of calls is checked below.
  vi.mocked(connectorCall)
    .mockClear()
    .mockResolvedValue({ ok: true, result: { issues: [] } })
  const order = asked('Tell me when there is a new issue in ann/lakes')
  await watchService(order, serviceWatched(order)!)
  // A function, so that expect.poll reads the reminders afresh on each try; the pause may come
  // after setReading has returned.
  const arePaused = () => schedulerMirrorRead20().map(isPaused)
  expect(arePaused()).toEqual([false])
  await setReading(order, 'GitHub', 'deny')
  await expect.poll(arePaused).toEqual([true])

  await watchService(order, serviceWatched(order)!)
  const line = "I can't watch issues in ann/lakes: reading from GitHub is turned off."
  expect(order.chat.messages.at(-1)!.content).toBe(line)
  // The permission is checked before the service is called, so the refused second order adds no
  // call to the first.
  expect(connectorCall).toHaveBeenCalledOnce()

  await setReading(asked('Turn on reading for GitHub'), 'GitHub', 'allow')
  // The paused watch was kept, and the same single entry runs again once reading is allowed.
  await expect.poll(arePaused).toEqual([false])
})
