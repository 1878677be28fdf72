/*
 * Looks for messages from one person and answers the newest that still wants an answer.
 * `openAutoReplies` gives back one function that is run for each look: it fixes the time from
 * which messages count, reads them with `mailed` or `talked`, and leaves out what the table
 * `answered` knows already. Before the call that sends, the message is written down as 'sending',
 * and afterwards as 'done'. A failure to read is passed through as null and comes out as `Unread`,
 * which is not the same as an empty list.
 */
import { listOf, recordOf } from '#rules/record'
import { oneLine, textOf } from '#rules/text'
import { type AutoReply, type Heard, type Inbox, inboxes, wantsAnswer } from '#rules/time/auto-replies'
import type { Connectors, Order } from '../../connectors/connectors'
import type { Store } from '../../store'
import { keepTable } from '../../tables'
import type { Run } from './fire-tasks'

interface Asker {
  /** Of the task. */
  id: string
  install: string
  service: Inbox
}

/** The service doesn't let anybody read there just now. */
interface Unread {
  error: string
}

interface Open extends Heard {
  /** What it takes to answer it, besides the words. */
  send: Pick<Order, 'op' | 'params' | 'more'>
}

/** The first look comes so long after the order at most. */
const longestBefore = 15 * 60_000

/** Answers one person in the user's name. What is to be answered is written down first, so that nothing is sent twice. */
export function openAutoReplies(store: Store, connectors: Connectors) {
  // 'passed' is a message left without an answer, 'sending' one whose call has begun, and 'done'
  // one whose call has come back, whether it succeeded or not. A row with an empty message marks
  // when the task began.
  keepTable(store, 'answered', [
    `create table if not exists answered (
      task text not null,
      message text not null,
      state text not null,
      at integer not null,
      primary key (task, message)
    ) without rowid`,
  ])
  const add = store.prepare('insert or ignore into answered values (?, ?, ?, ?)')
  const settle = store.prepare("update answered set state = 'done' where task = ? and state = 'sending'")
  // Passed messages don't count, so the rest runs from the last attempt to answer. Without one,
  // max(at) is null.
  const last = store
    .prepare<[string], number | null>("select max(at) from answered where task = ? and state <> 'passed'")
    .pluck()
  const begun = store.prepare<[string], number>("select at from answered where task = ? and message = ''").pluck()
  const isKnown = store.prepare<[string, string]>('select 1 from answered where task = ? and message = ?')

  /** What is open, or why that can't be told. */
  async function read({ install, service }: Asker, reply: AutoReply): Promise<Open[] | Unread> {
    let error = ''
    const ask: Ask = async (op, params) => {
      const answer = await connectors.call({ install, service, op, params, ...accountOf(reply) })
      if (answer.ok) return recordOf(answer.result)
      error = answer.error
      return null
    }
    // Null means that a question to the service failed, and `ask` has then left the reason in
    // `error`.
    return (await (service === 'gmail' ? mailed(reply, ask) : talked(service, reply, ask))) ?? { error }
  }

  /** The clock of the device that has made the rule may be a day off, and old messages are nobody's to answer. */
  function sinceOf(task: string, { since }: AutoReply): number {
    // The insert is ignored from the second call on, so the beginning stays that of the first
    // look. It also makes sure that `begun` finds a row.
    add.run(task, '', 'passed', Date.now() - longestBefore)
    const earliest = begun.get(task)!
    // With a first look at 12:00 the row says 11:45. A rule dated yesterday then counts from
    // 11:45, and one dated 14:00 from 12:00.
    return Math.min(Math.max(since, earliest), earliest + longestBefore)
  }

  return async (asker: Asker, ordered: AutoReply): Promise<Run | Unread> => {
    const { id } = asker
    const reply = { ...ordered, since: sinceOf(id, ordered) }
    // The server went away in the middle of it.
    if (settle.run(id).changes > 0) return tells(reply, unknown)
    const found = await read(asker, reply)
    if ('error' in found) return found
    const open = found.filter((one) => wantsAnswer(reply, one) && !isKnown.get(id, one.id))
    // Only the newest gets the answer, however many have come.
    const [newest, ...others] = open.sort((one, other) => other.at - one.at)
    if (!newest) return { tells: false }
    const isResting = Date.now() - (last.get(id) ?? 0) < inboxes[asker.service].restMs
    // While it rests, the newest is passed over as well; otherwise it would be answered late, once
    // the rest is over.
    for (const one of isResting ? open : others) add.run(id, one.id, 'passed', Date.now())
    // Another look may have written this message down while `read` was waiting. Then nothing is
    // inserted, and this one must not send. The row has to stand before the call, or a crash in
    // between would leave no trace.
    if (isResting || add.run(id, newest.id, 'sending', Date.now()).changes === 0) return { tells: false }
    const { install, service } = asker
    const answer = await connectors.call({ install, service, ...newest.send, ...accountOf(reply) })
    // Also settled after a refusal, so a failed answer is told but not tried again.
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

/** Null when the service doesn't answer. */
type Ask = (op: string, params: Order['params']) => Promise<Record<string, unknown> | null>

/**
 * Gives null if a search failed, and an empty list if there is nothing to answer.
 */
async function mailed(reply: AutoReply, ask: Ask): Promise<Open[] | null> {
  const search = async (place: string, since: number, per_page: number) => {
    // The search takes seconds, while `since` is in milliseconds: 1700000000999 becomes
    // 1700000000. With 'inbox from' as the place it starts with `in:inbox from:(`.
    const q = `in:${place}:(${reply.id}) after:${Math.floor(since / 1000)}`
    const found = await ask(inboxes.gmail.read, { q, per_page })
    return found && listOf(found.messages).map(recordOf)
  }
  const mails = (await search('inbox from', reply.since, 10))?.filter(({ from }) => isFrom(from, reply.id))
  const [latest] = mails ?? []
  if (!mails || !latest) return mails ? [] : null
  // One sent mail since then is enough to know, so no more are asked for.
  const own = await search('sent to', Number(latest.at), 1)
  // The user may have answered already.
  if (own?.length === 0) return mails.map((mail) => mailToAnswer(mail, reply))
  // Null stays null here; a mail that was found means that nothing is left to answer.
  return own && []
}

/** Of all that a search finds, what is really from that address. */
const isFrom = (from: unknown, address: string) =>
  (/<([^<>]+)>\s*$/.exec(textOf(from))?.[1] ?? textOf(from)).trim().toLowerCase() === address.toLowerCase()

/**
 * Carries the ids of the thread and the message along, so that the answer joins the conversation.
 * 'Hello' becomes 'Re: Hello', while 'RE: Hello' stays as it is.
 */
function mailToAnswer(mail: Record<string, unknown>, { id: to, text: body }: AutoReply): Open {
  const { id, subject, at, isAutomatic, threadId, messageId, references } = mail
  const about = textOf(subject)
  return {
    ...{ id: textOf(id), text: `${about}\n${textOf(mail.body)}`, at: Number(at), isAutomatic: isAutomatic === true },
    send: {
      op: inboxes.gmail.send,
      params: { to, subject: /^re:/i.test(about) ? about : `Re: ${about}`, body },
      more: { threadId, inReplyTo: messageId, references: `${references} ${messageId}`.trim(), isAutomatic: true },
    },
  }
}

async function talked(service: Inbox, { id, pageId, text }: AutoReply, ask: Ask): Promise<Open[] | null> {
  const { read, send: op } = inboxes[service]
  const found = await ask(read, pageId ? { pageId } : {})
  const talk = listOf(found?.data)
    .map(recordOf)
    .find((one) => one.id === id)
  // A failed question stays null; a missing talk, or one that is answered already, gives an empty
  // list.
  if (!found || !talk || talk.isAnswered === true) return found && []
  // Built outside the loop on purpose: here `id` and `text` are the person and the reply, inside
  // it they are those of each message.
  const send = { op, params: { ...(pageId ? { pageId } : { igUserId: 'me' }), recipientId: id, text } }
  return listOf(talk.messages).map((one) => {
    const { id, text, at } = recordOf(one)
    return { id: textOf(id), text: textOf(text), at: Date.parse(textOf(at)), send }
  })
}
