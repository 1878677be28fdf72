/*
 * Turns what a user says into orders for connected services and for the choice of a language
 * model. A wish tells by its patterns and checks whether a clause is meant for it, and its `order`
 * then builds an intent from the fields found and the clause itself. The model wish also leans on
 * a question that is still pending in the chat, so the same words can mean something there and
 * nothing elsewhere. Orders are only returned here, not carried out.
 */
import { latestAnswer } from '#chats/latest-answer'
import { isAnythingConnected } from '#connectors/records'
import type { Chat } from '#core/records'
import { parseModelJson } from '#rules/answers/replies'
import { recordOf } from '#rules/record'
import { spanOfList } from '#schedule/day-of-list'
import { isStillAsked, type Pending, vaultModelWaitForChat87 } from '#vault/pending'
import { type Across, isKnown } from '#vault/reads/kinds'
import { allToChange, calendars, changesAnother, serviceCalled, toChange } from '#vault/writes/meant'
import { isQuestion, saysNo, saysYes } from '#wishes/answers'
import { said, says } from '#wishes/said'
import { ordersPlan } from '#wishes/services'
import { isToldAsOrder } from '#wishes/told'
import type { Found, Order, Wish } from '#wishes/wish'

/**
 * `chat!` holds because `pending` is null whenever there is no chat.
 */
function askedIn(chat?: Chat): Pending | null {
  const pending = chat ? vaultModelWaitForChat87(chat.id) : null
  return pending && isStillAsked(pending, chat!) ? pending : null
}

/** The answer to the question whether a model is to be added. */
function answerIn(text: string, chat?: Chat): 'yes' | 'no' | null {
  // A bare yes or no counts only while the question stands. Yes is tried first, so a text that
  // passes both checks is a yes.
  if (!askedIn(chat)) return null
  return saysYes(text) ? 'yes' : saysNo(text) ? 'no' : null
}

/** "Which exact model on Groq?" is answered with nothing but its name, such as "llama-3.3-70b". */
function namedIn(text: string, chat?: Chat): Order | null {
  // With no open question `yesMeans` is undefined, and no text is taken for a name.
  const { yesMeans, service = '' } = askedIn(chat) ?? {}
  // A name is one unbroken run of at least four characters with a letter and a digit or slash.
  // “llama-3.3-70b” passes; “thanks” has no digit, and “llama-3 please” has a space.
  const [model] = /^(?=.*[a-z])(?=.*[\d/])[\w.:/-]{4,}$/i.exec(text.trim()) ?? []
  return yesMeans && model ? { intent: 'chat', modelAsk87: { action: 'use', model, service } } : null
}

/** `github | addComment | {"number": 12}`, also where a model leaves out the bars. */
const change = /^\s*([\w-]+)[\s|:.]+(\w+)[\s|]*([\s\S]*)$/

/** "use | my model nova-5 | from Groq", also where a model leaves out the bars. */
const modelSaid =
  /^\s*(?:\w+(?:\s+|$))?(?:(?:my|mein|mi)\s+)?(?:(?:model|modell|modelo)\s+)?(.*?)\s*(?:(?<=\s)(?:from|von|de)\s+(?:(?:from|von|de)\s+)?(\S.*?))?\s*$/i

/** "Who wrote to me today?", "What do I have tomorrow?" and nothing else beside it. */
function acrossIn(clause: string, chat?: Chat): Across | null {
  // A follow-up marked `goes` takes over the kind of the latest answer, or null if that had none,
  // whatever other marks it has. An agenda counts only with a span of time in the clause.
  const { marks } = said(clause)
  if (marks.has('goes')) return latestAnswer(chat)?.across ?? null
  if ((marks.has('wrote') && marks.has('anyone') && marks.has('toMe')) || marks.has('inbox')) return 'messages'
  return marks.has('agenda') && spanOfList(clause) ? 'plans' : null
}

/**
 * Plans are tried before figures, and a `way` that names neither falls back to messages.
 */
const acrossNamed = ({ way = '' }: Found): Across =>
  says(way, 'plans', 'plan', 'calendar', 'agenda') ? 'plans' : says(way, 'figures') ? 'figures' : 'messages'

export const wishes: Wish[] = [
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
    // `isThere` is content with one of the three kinds, so the kind asked for is checked again. If
    // only messages are known, a clause about the agenda gives 'plans' and isn't sure.
    isSure(_, clause, chat) {
      const kind = acrossIn(clause, chat)
      return kind !== null && isKnown(kind)
    },
    reads: () => true,
    // What it finds takes the place of an answer.
    isMeant: (_, message) => isQuestion(message) || isToldAsOrder(message),
    // A `way` that was filled in wins over the clause; if neither gives a kind, it is messages.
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
      // A getter, so the calendars are looked up on each read. The first one serves as the
      // example; without one, the calendar parts drop out of all three texts.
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
    asks: true,
    offer: 'Change it there',
    // When the message points to nothing in particular, all that can be changed is listed.
    async hint(message, chat) {
      const { whatCanChange } = await import('#vault/writes/told')
      const meant = toChange(message, chat)
      return `Its operations, where a star marks what is needed:\n${whatCanChange(meant.length > 0 ? meant : allToChange())}`
    },
    order({ service = '', op = '', values = '' }) {
      // The fields are joined and split again, so bars or a missing separator inside them do no
      // harm: `github addComment {"number": 12}` gives `github`, `addComment` and the JSON.
      const [, id, name, given = ''] = change.exec([serviceCalled(service), op, values].join(' ')) ?? []
      return { intent: 'connector_write', write: { service: id, op: name, args: recordOf(parseModelJson(given)) } }
    },
  },
  {
    name: 'model',
    told: { way: 'use or remove', model: 'name of a language model', service: 'who offers it, if that was said' },
    signs: ['engine'],
    sure: ['*'],
    // An open question brings this wish near even when the message has no sign of a model.
    isNear: (chat) => askedIn(chat) !== null,
    asks: true,
    // Whatever doesn't speak of removing or deleting counts as use, here and in `order`.
    offer: ({ way = '' }) => (/remov|delet/i.test(way) ? 'Remove the model' : 'Use the model'),
    needsNoOrder: () => true,
    isSure: (_, clause, chat) => answerIn(clause, chat) !== null || namedIn(clause, chat) !== null,
    order({ way = '', model = '', service = '' }, clause, chat) {
      // The order of the steps matters: a reply to the open question comes before the filled-in
      // fields, which may hold a guess for a message as short as “yes”.
      const vaultModelAnswer87 = answerIn(clause, chat)
      if (vaultModelAnswer87) return { intent: 'chat', vaultModelAnswer87 }
      const answer = namedIn(clause, chat)
      if (answer) return answer
      // “use”, “nova-5” and “Groq” become “use nova-5 from Groq”, which gives `nova-5` and `Groq`.
      // A service already given as “from Groq” doubles the word, and the pattern skips the second
      // one.
      const [, named = '', from = ''] = modelSaid.exec([way, model, service && `from ${service}`].join(' ')) ?? []
      const action = /remov|delet/i.test(way) ? 'remove' : 'use'
      return { intent: 'chat', modelAsk87: { action, model: named || null, service: from || null } }
    },
  },
]
