import { askedLast, lastSaid, latestAnswer } from '#chats/messages/latest-answer'
import { CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { changesAnother, isChangeable, serviceCalled, toChange } from '#connectors/changes/service-meant'
import { allToChange, calendars } from '#connectors/changes/there-to-change'
import { copiesSaid } from '#connectors/copies-said'
import { lookedInto } from '#connectors/general-reads'
import { countsUnread, mailAsk, mailPlace } from '#connectors/mail-asks'
import { answersAlways, completed, isNextMail, type MailWish } from '#connectors/mail-wish'
import { isKnown } from '#connectors/reads/what-is-asked'
import { connectorRecord, connState76, isAnythingConnected, isUsable } from '#connectors/records'
import { connectorsSays } from '#connectors/says'
import type { Chat } from '#core/records'
import { userZone } from '#core/zone'
import { findMeant } from '#memory/find-record'
import { parseModelJson } from '#rules/answers/replies'
import { askedFirstFor, asksFirst, connectionAsk, refusesMore } from '#rules/asks/connection-asks'
import { nearestTime } from '#rules/asks/reminder-asks'
import { escapePattern } from '#rules/phrases'
import { recordOf } from '#rules/record'
import type { Across } from '#rules/services'
import { begunLarge, textOf } from '#rules/text'
import { inboxes } from '#rules/time/auto-replies'
import { partsIn } from '#rules/time/calendar'
import { spanOfList } from '#schedule/day-asked-for'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { isQuestion, saysOnly } from '#wishes/answers'
import { sayingOf } from '#wishes/patterns'
import { is, type Mark, said, says } from '#wishes/said'
import { ordersPlan } from '#wishes/services'
import { nameIn } from '#wishes/things'
import { firstWord, isNegated, isToldAsOrder } from '#wishes/told'
import type { Found, Order, Wish } from '#wishes/wish'

/** The mail that waits for a word more, or what the words ask of the mails that are there. */
function mailIn(clause: string, chat?: Chat): MailWish | null {
  if (askedFirst(clause)) return null
  const { mails = [], nextMails } = lastSaid(chat) ?? {}
  const { unsent } = askedLast(chat) ?? {}
  const more = unsent && completed(unsent, clause)
  if (more) return more
  const isShown = (mails.length > 0 && mailPlace(clause) !== null) || (nextMails !== undefined && isNextMail(clause))
  const isAsked = isShown || countsUnread(clause) || mailAsk(clause, partsIn(Date.now(), userZone())) !== null
  return isAsked ? { action: 'search' } : null
}

/** The last answer has shown one. */
const hasMail = (chat?: Chat): boolean => Boolean(lastSaid(chat)?.mails?.length)

/** As a model at home writes it, often in the user's language. */
function written(found: Found, message = ''): MailWish {
  const { way = '', who = '', text = '', later = '', subject, account } = found
  // Small models often leave the copies in the text.
  const { body: copied = '', ...said } = copiesSaid(message, text)
  const body = withoutThat(copied, message)
  const { cc = said.cc, bcc = said.bcc } = found
  // "Now" is no time that is to come.
  const time = nearestTime(later) ? { later: true } : {}
  // Small models leave out an empty column.
  const isTime = nearestTime(later) || says(later, 'when', 'no') || !/\s/.test(later.trim())
  const title = subject || (isTime ? '' : later)
  const more = Object.fromEntries(Object.entries({ subject: title, cc, bcc, account }).filter(([, value]) => value))
  const isReply = says(way, 'reply')
  // "Mail Anna", and not "find mail"
  const isSent = isReply || says(way, 'send', 'write', 'compose') || saysOnly(way, 'mail')
  if (isSent && answersAlways(message)) return { action: 'auto_reply', to: who, body, query: '' }
  if (isReply) return { action: 'reply', message: who, to: who, body, ...time, ...more }
  if (isSent) return { action: 'send', to: who, body, ...time, ...more }
  return { action: 'search', query: [who, text].filter(Boolean).join(' ') || 'in:inbox', isList: true, ...more }
}

/**
 * "Diz à Ana que sim": who copies the words of an order has “que sim” of it, and Ana is to read “Sim”. In German a sentence has another order behind
 * such a word, and in English “that” may be its first.
 */
function withoutThat(body: string, message: string): string {
  const [that = ''] = (message.includes(body) && itsText.exec(body)) || []
  const rest = body.slice(that.length).trim()
  const isWhole = /^(?:que|che)$/.test(that.trim()) || saysOnly(rest, 'yes', 'no')
  return that && rest && isWhole ? begunLarge(rest) : body
}
const itsText = new RegExp(`^(?:${sayingOf('itsText')})\\s`, 'u')

const harmless: readonly unknown[] = ['list', 'status', 'revoke_always']

const ways: readonly (readonly [Mark, NonNullable<Order['connection105']>['action']])[] = [
  ['reading', 'reading'],
  ['read', 'reading'],
  ['unlink', 'disconnect'],
  ['show', 'list'],
  ['connect', 'connect'],
]

function wayIn(way: string, service = ''): NonNullable<Order['connection105']> {
  const isReading = says(way, 'reading', 'read')
  // "ask before mails | ben@lake.example"
  if (!isReading && /ask/i.test(way)) return { action: 'revoke_always', service: 'gmail', recipient: service }
  const action = ways.find(([mark]) => says(way, mark))?.[1] ?? (service ? 'status' : 'list')
  const tier = says(way, 'finish', 'no') ? 'deny' : /ask/i.test(way) ? 'ask' : 'allow'
  return { action, service, ...(action === 'reading' && { tier }) }
}

/** "Always ask me before you write to Ben". "Mail Ben that he is to ask me first" is for him. */
function askedFirst(clause: string): ReturnType<typeof connectionAsk> {
  const names = Object.keys(connectorRecord('gmail')?.alwaysAllow ?? {}).flatMap((address) =>
    address
      .split('@', 1)[0]!
      .split(/[^\p{L}]+/u)
      .filter(({ length }) => length > 2),
  )
  const recipient = askedFirstFor(clause, names)
  const sends = is(firstWord(clause), 'write', 'send', 'remind') || /^\W*(?:e-?)?mail\s/i.test(clause)
  const isForThem = sends && !/^\W*let me\s/i.test(clause) && !refusesMore(clause)
  return recipient && !isForThem ? { action: 'revoke_always', service: 'gmail', recipient } : null
}

const connectionIn = (clause: string): ReturnType<typeof connectionAsk> => askedFirst(clause) ?? connectionAsk(clause)

/** Those who are answered by themselves, or the one that is named. */
function answeredOnes(name: string = ''): { id: string; title: string }[] {
  const all = schedulerMirrorRead20().flatMap(({ localId, extra }) => {
    const { reply } = recordOf(extra?.watch)
    return reply ? [{ id: localId, title: textOf(recordOf(reply).who) }] : []
  })
  return nameIn(name) ? findMeant(all, nameIn(name)) : all
}

const spokenOf = /(?<!\w)github[ -]apps?(?!\w)|github\.com\/apps\//i
const verb = /(?<!\p{L})(?:(?:re)?install\w*|instal[ae]\w*)(?!\p{L})|安装/iu

const bids = /^(?:re)?(?:install|installier(?:e|en)?|installe[rz]?|installa|instal[ae])$|^安装/i

/** "Install the GitHub App renovate" */
const installsApp = (text: string): boolean => spokenOf.test(text) && verb.test(text) && !/[?？]\s*$/.test(text)

/** "Hook up my GitHub account", in whatever words: "my GitHub" that isn't there can only be connected. */
function namesUnconnected(message: string): boolean {
  const { pieces } = said(message)
  const isOwned = (start: number) =>
    pieces.some((piece) => is(piece, 'own') && !is(piece, 'tells') && piece.end <= start && start - piece.end < 20)
  return CONNECTOR_CATALOG76.flatMap(({ items }) => items).some(({ id, name }) => {
    // A box is also a thing.
    const at = message.search(new RegExp(`(?<!\\w)${escapePattern(name)}(?!\\w)`, name.length > 4 ? 'i' : ''))
    return at > 0 && !isUsable(id) && isOwned(at)
  })
}

/** "Who wrote to me today?", "What do I have tomorrow?" and nothing else beside it. */
function acrossIn(clause: string, chat?: Chat): Across | null {
  const { marks } = said(clause)
  if (marks.has('goes')) return latestAnswer(chat)?.across ?? null
  if ((marks.has('wrote') && marks.has('anyone') && marks.has('toMe')) || marks.has('inbox')) return 'messages'
  return marks.has('agenda') && spanOfList(clause) ? 'plans' : null
}

const acrossNamed = ({ way = '' }: Found): Across =>
  says(way, 'plans', 'plan', 'calendar', 'agenda') ? 'plans' : says(way, 'figures') ? 'figures' : 'messages'

/** `github | addComment | {"number": 12}`, also where a model leaves out the bars. */
const change = /^\s*([\w-]+)[\s|:.]+(\w+)[\s|]*([\s\S]*)$/

const removing: readonly Mark[] = ['take', 'drop', 'stop', 'skip', 'quit', 'wipe', 'shelve', 'undo']
const adding: readonly Mark[] = [
  ...(['put', 'keep', 'count', 'ticks', 'move', 'sets', 'make', 'bring', 'rename', 'repair', 'complete'] as const),
  ...(['finish', 'publish', 'write', 'send', 'reply', 'alarm', 'remind'] as const),
]
/** "deleteEvent", "cancelBooking" */
const removes = (op = ''): boolean => /^(?:delete|remove|cancel|clear|trash|archive|close|decline)/i.test(op.trim())
/** Also as a new state of the task: `updateTask | {"status": "completed"}` */
const completes = (op = '', values = ''): boolean =>
  /^(?:complete|finish|check|tick)/i.test(op.trim()) || /"(?:status|state)"\s*:\s*"(?:completed?|done)"/i.test(values)

export const wishes: Wish[] = [
  {
    name: 'mail',
    brief: '',
    told: {
      way: 'find, send or answer',
      who: 'who',
      text: 'words to find, or the whole text to send',
      later: 'when it is to go out, unless that is now',
      subject: 'its subject in three words, not the text',
    },
    more: { cc: 'who gets a copy', bcc: 'who gets one unseen', account: 'of which account' },
    signs: ['mail', 'write'],
    sure: ['*'],
    isSure: (_, clause, chat) => mailIn(clause, chat) !== null,
    isMeant: (_, message) =>
      connState76('gmail') === 'connected' ||
      says(message, 'mail', 'write', 'wrote', 'inbox') ||
      said(message).known < 0.5,
    verbs: () => ['write', 'send', 'passOn', 'reply'],
    quotes: () => ['text', 'later'],
    // Nothing goes out before the user has seen it.
    asks: true,
    reads: (found) => written(found).action === 'search',
    order: (found, clause, chat) => ({ intent: 'gmail', mail: mailIn(clause, chat) ?? written(found, clause) }),
  },
  {
    name: 'mailbox',
    told: { way: 'forward, archive, delete or mark', what: 'which mail' },
    signs: ['mail passOn', 'mail shelve', 'mail take', 'mail ticks', 'it passOn'],
    sure: [
      'passOn it? last? mail! what?',
      'shelve it? last? mail!',
      'take it? last? mail!',
      'passOn it what?',
      'shelve it',
    ],
    // "Cancel the mail" may be said of one that waits to be sent.
    isSure: ({ mail, take = '' }, _, chat) => (mail !== undefined && !says(take, 'no')) || hasMail(chat),
    isMeant: (_, message, chat) => says(message, 'mail') || hasMail(chat),
    // It only says what can't be done here.
    reads: ({ way }) => way !== undefined,
    isOwnAnswer: true,
    act: (_, chat) => connectorsSays(chat)('mailStays'),
  },
  {
    name: 'autoreply',
    told: {
      who: 'the one person to be answered each time they write',
      words: 'what their message has to say, or nothing',
      text: 'the whole answer, as it is to go out',
    },
    more: { where: 'the service on which they write' },
    isThere: () => Object.keys(inboxes).some((id) => connState76(id) === 'connected'),
    signs: ['auto', 'auto write'],
    isNear: (_, message) => answersAlways(message),
    asks: true,
    quotes: () => ['text'],
    offer: 'Answer by itself',
    order: ({ who = '', words: query = '', text: body = '', where: service }) => ({
      intent: 'gmail',
      mail: { action: 'auto_reply', to: who, body, query, ...(service && { service }) },
    }),
  },
  {
    name: 'answering',
    told: { way: 'show or stop', what: 'whose messages are answered by themselves' },
    pointsTo: 'what',
    ends: ({ way = '' }) => (/show|list/i.test(way) ? undefined : { by: ['stop', 'finish', 'take'], of: 'what' }),
    isThere: () => answeredOnes().length > 0,
    signs: ['auto stop', 'auto take', 'auto finish', 'auto asks', 'auto show', 'stop', 'finish'],
    sure: ['stop auto what?', 'take auto what?', 'finish auto what?', 'auto what? finish', '= auto asks show ?'],
    isSure: ({ what }) => answeredOnes(what).length === 1,
    offer: 'Stop answering',
    order({ way = '', what = '', place }) {
      if (place !== undefined || /show|list/i.test(way))
        return { intent: 'schedule_action', reminderOrder: { wants: 'list' } }
      const [one, ...others] = answeredOnes(what)
      return {
        intent: 'schedule_action',
        reminderOrder: { wants: 'remove', task: others.length > 0 ? what : (one?.id ?? what) },
      }
    },
  },
  {
    name: 'accounts',
    // Most questions about one's own life name no service: "When is the next standup?"
    get told() {
      const there = lookedInto()
      const [names, holds] = [there.map(({ name }) => name), new Set(there.map(({ holds }) => holds))]
      return {
        place: `${names.join(', ')}: the one to look into before a question about the user's own ${[...holds].join(', ')} is answered`,
        what: 'what to find there',
      }
    },
    isCommon: true,
    isThere: () => lookedInto().length > 0,
    isTool: true,
    reads: () => true,
  },
  {
    name: 'install',
    told: { app: 'exact name of an app for GitHub, whose install page is to be opened' },
    sure: ['*'],
    isSure: (_, clause) => installsApp(clause),
    isNear: (_, message) => installsApp(message),
    isMeant: (_, message) => installsApp(message),
    isStated: (_, clause) => installsApp(clause),
    // "Install" orders nothing else here, so it is in no list of verbs.
    needsNoOrder: (_, clause) => bids.test(firstWord(clause)?.text ?? '') && !isNegated(clause),
    isOwnAnswer: true,
    act: async ({ app = '' }, chat) => (await import('#connectors/app-install')).openAppInstall(app, chat),
  },
  {
    name: 'connection',
    brief: '',
    told: {
      way: 'list, status, connect, disconnect, reading on, reading off, or: ask before mails',
      service: 'service, or whom no mail is to reach unasked any more',
    },
    signs: ['connect'],
    isNear: (_, message) => namesUnconnected(message) || asksFirst(message),
    sure: ['*'],
    isSure: (_, clause) => connectionIn(clause) !== null,
    // "Don't write to Ben without my OK" refuses something, and orders just that.
    needsNoOrder: (_, clause) => askedFirst(clause) !== null,
    asks: true,
    offer: 'Change the connection',
    // "Which of my accounts can you see?" is answered, and changes nothing. To be asked once more harms nobody.
    reads: ({ way = '', service }) => !service || harmless.includes(wayIn(way, service).action),
    order: ({ way = '', service }, clause) => ({
      intent: 'connection_action',
      connection105: (!way && !service && connectionIn(clause)) || wayIn(way, service),
    }),
  },
  {
    name: 'everywhere',
    told: { way: 'messages, plans or figures of all connected services at once', when: 'day or week' },
    isThere: () => isKnown('messages') || isKnown('plans') || isKnown('figures'),
    signs: ['wrote toMe asks', 'wrote anyone toMe', 'inbox', 'accounts asks', 'accounts show', 'agenda', 'posts asks'],
    sure: [
      '= wrote anyone toMe when time accounts asks ?',
      '= inbox when time accounts asks show tell read aloud',
      '= agenda time when accounts ?',
      'goes when',
      'goes time',
    ],
    isSure(_, clause, chat) {
      const kind = acrossIn(clause, chat)
      return kind !== null && isKnown(kind)
    },
    reads: () => true,
    // What it finds takes the place of an answer.
    isMeant: (_, message) => isQuestion(message) || isToldAsOrder(message),
    order: (found, clause, chat) => ({
      intent: 'connection_action',
      connection105: { action: found.way ? acrossNamed(found) : (acrossIn(clause, chat) ?? 'messages') },
    }),
  },
  {
    name: 'looked',
    told: { service: 'service whose record of what you have read there is wanted, or all' },
    isThere: isAnythingConnected,
    signs: ['looked accounts', 'looked mail'],
    sure: ['looked what? when?', '= looked accounts mail when asks ?'],
    isSure: (_, clause) => says(clause, 'accounts', 'mail'),
    reads: () => true,
    order: ({ service }) => ({ intent: 'connection_action', connection105: { action: 'journal', service } }),
  },
  {
    name: 'service',
    // "Call off Thursday's standup" names no calendar, and no list of words knows all that is said of one.
    get told() {
      const [calendar] = calendars()
      return {
        service: calendar ? `service, as ${calendar} to change the user's own calendar` : 'service',
        op: `one of its operations${calendar ? ', there createEvent, updateEvent or deleteEvent' : ''}`,
        values: `what it takes, as JSON${calendar ? ', there {"event", "start", "attendees", "calendar"}' : ''}`,
      }
    },
    get isCommon() {
      return calendars().length > 0
    },
    isNear: (chat, message) => toChange(message, chat).length > 0,
    // "Put the dentist in for Wednesday at 2" is no task where there is a calendar.
    contends: (clause) => calendars().length > 0 && ordersPlan(clause),
    isLeft: ({ service = '', values }, part, chat) => changesAnother(service, values, part, chat),
    isPossible: ({ service = '', op = '' }) => isChangeable((op ? service : service.split(/[\s|:.]/)[0]) ?? ''),
    asks: true,
    // "Tick off the stamps"
    verbs: ({ op, values }) => (removes(op) ? removing : completes(op, values) ? [...adding, 'take'] : adding),
    offer: 'Change it there',
    async hint(message, chat) {
      const { whatCanChange } = await import('#connectors/changes/told-to-models')
      const meant = toChange(message, chat)
      return `Its operations, where a star marks what is needed:\n${whatCanChange(meant.length > 0 ? meant : allToChange())}`
    },
    order({ service = '', op = '', values = '' }) {
      // A small model calls it "create issue".
      const named = /^\w+(?:[ -]\w+)+$/.test(op.trim()) ? op.replace(/[ -]/g, '') : op
      const [, id, name, given = ''] = change.exec([serviceCalled(service), named, values].join(' ')) ?? []
      return { intent: 'connector_write', write: { service: id, op: name, args: recordOf(parseModelJson(given)) } }
    },
  },
]
