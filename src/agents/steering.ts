/*
 * Holds what is sent to a chat during a build, and lets it in afterwards. `r6FlowFor20` makes one
 * flow per chat and starts reading back what an earlier page had stored. `r6DrainInbox20` waits
 * for that reading, checks that the chat is free, and takes one message, which `begin` sends on as
 * a turn. The flow's bell calls for draining through `r6DoorbellDrain20`.
 */
import { InboxRows } from '#agents/runtime/claims'
import { createDoorbell, createInterrupt } from '#agents/runtime/doorbell'
import { type AdmittedItem, createBuildInbox, type Scope } from '#agents/runtime/inbox'
import { r6DoorbellDrain20 } from '#agents/runtime-services'
import { type ChatFlow, r6Flow20 } from '#agents/runtime-state'
import type { BuildJob } from '#builder/offers'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { isRecord, listOf } from '#rules/record'
import { textOf } from '#rules/text'

declare module '#builder/offers' {
  interface BuildJob {
    /**
     * While this is set, `whyNot` holds waiting messages back as it does for a paused build.
     */
    stop?: boolean
  }
}

/** What comes in for a chat while it builds. What an earlier page was sent is back before the first of it is let in. */
export function r6FlowFor20(chatId: string): ChatFlow | null {
  if (!chatId) return null
  const known = r6Flow20.get(chatId)
  if (known) return known
  const flow: ChatFlow = {
    interrupt: createInterrupt(),
    inbox: createBuildInbox(chatId),
    bell: createDoorbell((scope) => r6DoorbellDrain20(chatId, scope)),
    buildBusy: false,
  }
  // Kept before the reading begins, because `rehydrateInbox132` finds the inbox through this map.
  // Later calls get the same flow, so the stored rows aren't read in twice.
  r6Flow20.set(chatId, flow)
  flow.inboxRehydrated132 = rehydrateInbox132(chatId)
  return flow
}

export type Rehydrated = { rehydrated: true; count: number } | { rehydrated: false; reason: 'no-inbox' | 'error' }

export async function rehydrateInbox132(chatId: string): Promise<Rehydrated> {
  const read = async (): Promise<Rehydrated> => {
    const rows = await InboxRows.list(chatId)
    // Looked up after the rows have come, as the flow may be gone by then.
    const inbox = r6Flow20.get(chatId)?.inbox
    return inbox ? { rehydrated: true, count: inbox.rehydrate(rows) } : { rehydrated: false, reason: 'no-inbox' }
  }
  return guard('Taking back what waited for a build', read, { rehydrated: false, reason: 'error' })
}

/**
 * Counts only at the start, and as a whole word: "fix the header" matches, "fixed it" doesn't.
 * "no" needs its comma, so "no problem" isn't a correction.
 */
const correction = /^(?:(?:fix|change|correct|actually|instead|wait|hold on|correction|update|stop|wrong)\b|no,)/

/** Whether a message corrects the build that runs; else it is a request for afterwards. */
export function r6IsSteer20(text: string, job: BuildJob): boolean {
  const said = textOf(text).trim().toLowerCase()
  if (!said) return false
  if (correction.test(said)) return true
  const planned = listOf(job.manifest).map((entry) => (isRecord(entry) ? textOf(entry.path) : ''))
  // Naming a file of the build steers it as well. Empty paths must be passed over, since every
  // text includes the empty string.
  return [textOf(job.current), ...planned].some((path) => path !== '' && said.includes(path.toLowerCase()))
}

export type Drained =
  | { drained: true; kind: Scope }
  | {
      drained: false
      reason:
        | 'no-chat'
        | 'temporary'
        | 'build-running'
        | 'build-stopped'
        | 'turn-running'
        | 'other-chat'
        | 'empty'
        | 'error'
    }

/** Runs the next of the messages that have waited, as a turn of its own, once the chat is free. */
export async function r6DrainInbox20(chatId: string, scope: Scope): Promise<Drained> {
  // The chat is looked up first, so that an unknown id doesn't get a flow made for it.
  const flow = state.chats[chatId] && r6FlowFor20(chatId)
  if (!flow) return { drained: false, reason: 'no-chat' }
  // Without this wait, a new message could be taken before those that an earlier page left behind.
  await flow.inboxRehydrated132
  const drain = async (): Promise<Drained> => {
    // Asked after the wait, during which a build or a turn may have begun.
    const reason = whyNot(chatId, flow)
    if (reason) return { drained: false, reason }
    const item = await flow.inbox.takeOne(scope, begin(chatId))
    // An item of nothing but spaces is reported as empty, and `begin` sends no turn for it either.
    return item?.text.trim() ? { drained: true, kind: item.kind } : { drained: false, reason: 'empty' }
  }
  return guard('Letting in what waits', drain, { drained: false, reason: 'error' })
}

function whyNot(chatId: string, { buildBusy }: ChatFlow): Extract<Drained, { drained: false }>['reason'] | null {
  const chat = state.chats[chatId]
  if (!chat) return 'no-chat'
  const { status = '', stop } = chat.buildJob ?? {}
  if (chat.ephemeral) return 'temporary'
  // Either sign is enough: the flow's own flag, or the status kept with the job.
  if (buildBusy || ['building', 'planning', 'verifying'].includes(status)) return 'build-running'
  if (status === 'paused' || stop) return 'build-stopped'
  if (isAnswering(chatId)) return 'turn-running'
  // Only the chat that is open gets its messages let in; the others keep theirs waiting.
  return state.currentChatId === chatId ? null : 'other-chat'
}

/** The message stands in the chat since it was sent. Whoever has deleted it since wants no answer. */
const begin = (chatId: string) => (item: AdmittedItem) => {
  const message = state.chats[chatId]?.messages.find(({ id20 }) => id20 === item.msgId20)
  // An item without an id would match the first message that has none either; checking the found
  // id keeps that one from being sent.
  if (!message?.id20 || !item.text.trim()) return
  late.sendBackground81(chatId, item.text, message.id20)
}
