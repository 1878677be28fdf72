import { createMutationQueue, type MutationQueue } from '#agents/runtime/files'
import type { Scope } from '#agents/runtime/inbox'
import type { ParkedSteps } from '#agents/runtime/jobs'
import { createReportOutbox, type OutboxRow, type ReportOutbox } from '#agents/runtime/outbox'
import { r6Flow20 } from '#agents/runtime-state'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { state } from '#core/state'

const queue = createMutationQueue()

/** One for all chats: two builds that write the same file take turns. */
export function r6MutationQueueFor20(): MutationQueue {
  return queue
}

/** The reports that are saved with everything else. Whoever changes them saves. */
export function r6OutboxFor20(): ReportOutbox {
  return createReportOutbox({
    // Another tab may put a new list in its place while a report is on its way.
    get rows() {
      return state.r6OutboxRows20 as OutboxRow[]
    },
  })
}

/** Lets in what waits for a chat. While it builds that stays outside: the end of the run rings again. */
export function r6DoorbellDrain20(chatId: string, scope: Scope = 'input'): void {
  if (r6Flow20.get(chatId)?.buildBusy !== false) return
  void guard('Letting in what waits', async () => late.r6DrainInbox20(chatId, scope), undefined)
}

/** The file that was put aside is done, and whoever waits for it hears so. Null where nothing ever was. */
export function r6ParkedComplete20(
  chatId: string,
  path: string,
  result: unknown = 'done',
): ReturnType<ParkedSteps['complete']> | null {
  return r6Flow20.get(chatId)?.parked?.complete(path, result) ?? null
}
