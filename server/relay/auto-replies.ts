/*
 * Gives the scheduler a function that looks for new messages from one person and sends a fixed
 * reply to the newest at most. A run reads the messages through the connectors, drops those
 * already in the table `answered`, marks what it passes over, and writes the chosen one down as
 * `sending` before the call goes out. That order must stay: a row still in `sending` when the next
 * run starts is how an interrupted send is noticed. The table is the only memory between runs.
 */
import { listOf, recordOf } from '#rules/record'
import { oneLine, textOf } from '#rules/text'
import { type AutoReply, type Heard, wantsAnswer } from '#rules/time/auto-replies'
import { DAY_MS } from '#rules/time/calendar'
import type { Connectors, Order } from '../connectors/connectors'
import type { Store } from '../store'
import { keepTable } from '../tables'
import type { Run } from './schedule'

interface Asker {
  /** Of the task. */
  id: string
  install: string
  service: string
}

interface Open extends Heard {
  /** What it takes to answer it, besides the words. */
  send: Pick<Order, 'op' | 'params' | 'more'>
}

/** The same words again soon after tell nobody anything. */
const restMs: Readonly<Record<string, number>> = { gmail: DAY_MS }
/**
 * Holds for services without an entry of their own above: an hour, where mail rests for a day.
 */
const usualRestMs = 60 * 60_000
/** The first look comes so long after the order at most. */
const longestBefore = 15 * 60_000

/** Answers one person in the user's name. What is to be answered is written down first, so that nothing is sent twice. */
export function openAutoReplies(store: Store, connectors: Connectors) {
  // One row for each message of a task. `sending` means that the call has begun, `done` that it
  // has ended, whether or not the service took it, and `passed` that the message gets no answer.
  keepTable(store, 'answered', [
    `create table if not exists answered (
      task text not null,
      message text not null,
      state text not null,
      at integer not null,
      primary key (task, message)
    ) without rowid`,
  ])
  // A row that exists is left as it is and `changes` is 0, which tells a run that the message is
  // already dealt with.
  const add = store.prepare('insert or ignore into answered values (?, ?, ?, ?)')
  const settle = store.prepare("update answered set state = 'done' where task = ? and state = 'sending'")
  // `max` over no rows gives null, hence the fallback to 0 where it is read. Messages passed over
  // don't prolong the rest.
  const last = store
    .prepare<[string], number | null>("select max(at) from answered where task = ? and state <> 'passed'")
    .pluck()
  const begun = store.prepare<[string], number>("select at from answered where task = ? and message = ''").pluck()
  const isKnown = store.prepare<[string, string]>('select 1 from answered where task = ? and message = ?')

  // Null means that the service could not be asked, an empty list that there is nothing to answer.
  async function read(asker: Asker, reply: AutoReply): Promise<Open[] | null> {
    const ask = async (op: string, params: Order['params']) => {
      const { install, service } = asker
      const answer = await connectors.call({ install, service, op, params, ...accountOf(reply) })
      return answer.ok ? recordOf(answer.result) : null
    }
    if (asker.service !== 'gmail') return talked(asker.service, reply, ask)
    // The rule has milliseconds and the search takes seconds. Rounding down keeps a message that
    // came within the same second.
    const seconds = Math.floor(reply.since / 1000)
    const found = await ask('searchMessages', { q: `in:inbox from:(${reply.id}) after:${seconds}`, per_page: 10 })
    const mails =
      found &&
      listOf(found.messages)
        .map(recordOf)
        .filter(({ from }) => isFrom(from, reply.id))
    const [latest] = mails ?? []
    // Keeps the two cases apart: a failed search stays null, an empty one becomes an empty list.
    if (!latest) return mails && []
    const own = await ask('searchMessages', {
      q: `in:sent to:(${reply.id}) after:${Math.floor(Number(latest.at) / 1000)}`,
      per_page: 1,
    })
    // The user has answered already.
    if (!own || listOf(own.messages).length > 0) return own && []
    return mails!.map((mail) => mailToAnswer(mail, reply))
  }

  /** The clock of the device that has made the rule may be a day off, and old messages are nobody's to answer. */
  function sinceOf(task: string, { since }: AutoReply): number {
    // Only the first run of a task writes this row; later ones are ignored, so the starting point
    // doesn't move with each run.
    add.run(task, '', 'passed', Date.now() - longestBefore)
    const earliest = begun.get(task)!
    // With a first run at 12:00 the result lies between 11:45 and 12:00: 11:50 stays, 09:00
    // becomes 11:45, and 14:00 becomes 12:00.
    return Math.min(Math.max(since, earliest), earliest + longestBefore)
  }

  return async (asker: Asker, ordered: AutoReply): Promise<Run> => {
    const { id } = asker
    const reply = { ...ordered, since: sinceOf(id, ordered) }
    // The server went away in the middle of it.
    if (settle.run(id).changes > 0) return tells(reply, unknown)
    const found = await read(asker, reply)
    const open = (found ?? []).filter((one) => wantsAnswer(reply, one) && !isKnown.get(id, one.id))
    // Sorts `open` itself, newest first. The older ones are never answered singly.
    const [newest, ...others] = open.sort((one, other) => other.at - one.at)
    if (!newest) return { tells: false }
    const isResting = Date.now() - (last.get(id) ?? 0) < (restMs[asker.service] ?? usualRestMs)
    // During a rest the newest is marked as well, so it won't be answered once the rest is over.
    for (const one of isResting ? open : others) add.run(id, one.id, 'passed', Date.now())
    if (isResting || add.run(id, newest.id, 'sending', Date.now()).changes === 0) return { tells: false }
    const { install, service } = asker
    const answer = await connectors.call({ install, service, ...newest.send, ...accountOf(reply) })
    // Settled whatever the answer was. The row stays, so a message that the service turned down
    // isn't tried again.
    settle.run(id)
    if (answer.ok) return tells(reply, `> ${oneLine(reply.text)}`, `Answered ${reply.who}`)
    return tells(reply, answer.error === 'no_answer' ? unknown : 'The service did not take it, so nothing was sent.')
  }
}

const unknown = 'Whether the answer went out can’t be told. It isn’t sent again: look there before you write yourself.'

const tells = ({ who }: AutoReply, line: string, title = `${who} has no answer yet`): Run => ({
  tells: true,
  result: `${title}\n${line}`,
})

const accountOf = ({ account }: AutoReply) => (account ? { account } : {})

/** Of all that a search finds, what is really from that address. */
const isFrom = (from: unknown, address: string) =>
  (/<([^<>]+)>\s*$/.exec(textOf(from))?.[1] ?? textOf(from)).trim().toLowerCase() === address.toLowerCase()

function mailToAnswer(mail: Record<string, unknown>, { id: to, text: body }: AutoReply): Open {
  const { id, subject, at, isAutomatic, threadId, messageId, references } = mail
  // `Lunch` is answered as `Re: Lunch`, while `RE: Lunch` stays as it is.
  const about = textOf(subject)
  return {
    ...{ id: textOf(id), text: `${about}\n${textOf(mail.body)}`, at: Number(at), isAutomatic: isAutomatic === true },
    send: {
      op: 'send',
      params: { to, subject: /^re:/i.test(about) ? about : `Re: ${about}`, body },
      more: { threadId, inReplyTo: messageId, references: `${references} ${messageId}`.trim(), isAutomatic: true },
    },
  }
}

async function talked(
  service: string,
  { id, pageId, text }: AutoReply,
  ask: (op: string, params: Order['params']) => Promise<Record<string, unknown> | null>,
): Promise<Open[] | null> {
  // Facebook is asked for the messages of one page, any other service here for its conversations.
  // The person is then picked out by id.
  const isPage = service === 'facebook'
  const found = await ask(isPage ? 'listMessages' : 'listConversations', isPage ? { pageId } : {})
  const talk = listOf(found?.data)
    .map(recordOf)
    .find((one) => one.id === id)
  if (!found || !talk || talk.isAnswered === true) return found && []
  // Addressed to the person and not to a message, so every message of the talk shares it.
  const send = isPage
    ? { op: 'sendMessenger', params: { pageId, recipientId: id, text } }
    : { op: 'sendDm', params: { igUserId: 'me', recipientId: id, text } }
  // Inside, `id` and `text` are those of the message and hide the rule's own, which `send` has
  // already taken up.
  return listOf(talk.messages).map((one) => {
    const { id, text, at } = recordOf(one)
    return { id: textOf(id), text: textOf(text), at: Date.parse(textOf(at)), send }
  })
}
