import { mcAct19, type OwnDeed } from '#browser/chrome/act'
import { lvNotePage } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { forgetSession } from '#browser/live/session'
import { codeOf, lvAct, type Patience, whyOf } from '#browser/live/worker'
import { isNamedElsewhere, notebookOf, noteShown, noteWay } from '#browser/run/notebook'
import { isOrdered } from '#browser/run/who-may-know'
import { runOf } from '#browser/task/runs'
import { noteSite } from '#browser/task/sites'
import { hasEndedElsewhere, mayRest, orderOf, type Run } from '#browser/task/task-record'
import type { BrowserTask } from '#chats/browser-cards'
import { inPieces } from '#rules/text'
import type { ActAnswer, Acted, BrowserAct, SnapshotTaken, TabNamed } from '#rules/wire/live-view-routes'

/** So many characters does the server type at once. */
export const mostTyped = 4000

/** Something to be done in the page of a task, wherever that is open. */
export type Deed = BrowserAct extends infer Act ? (Act extends unknown ? Omit<Act, keyof TabNamed> : never) : never

/** The one way to a task's page: that of the server's browser, or of the user's own Chrome. */
export async function lvAct102<Action extends OwnDeed['action']>(
  task: BrowserTask,
  deed: OwnDeed & { action: Action },
  patience: Patience = {},
): Promise<ActAnswer<Action>> {
  const run = runOf(task)
  // Without its run nothing would hold back what a press sends.
  if (run ? hasEndedElsewhere(task, run) : task.jobId107 && task.ended) throw new Error('the task has ended')
  if (task.mcMode19) {
    const answer = (await mcAct19(task, deed, { signal: run?.stop.signal, ...patience })) as ActAnswer<Action>
    if (run) noteAnswer(task, run, deed, answer)
    return answer
  }
  const sessionId = task.sessionId ?? ''
  // What the page then wants to send waits for the user's yes.
  const knownAt = task.jobId107 ? (task.knownAt ?? []) : undefined
  const whose = run && {
    task: {
      ...{ filled: task.filled ?? [], order: orderOf(task), reads: true as const },
      upTo: notebookOf(task).upTo.get(task.sessionId ?? '') ?? 0,
      ...(run.entersCode && { code: true as const }),
      ...(mayRest(run) && { mayRest: true as const }),
      ...(isOrdered(task) && { isOrder: true as const }),
      ...('url' in deed &&
        deed.action === 'navigate' &&
        isNamedElsewhere(task, String(deed.url)) && { isLed: true as const }),
    },
  }
  const tab = lv102.sessionId === sessionId && lv102.targetId ? { targetId: lv102.targetId } : {}
  try {
    let answer: Acted | undefined
    for (const piece of eachPiece(deed as Deed)) {
      answer = await lvAct(
        { sessionId, ...tab, ...whose, ...(knownAt && { knownAt }), ...piece } as BrowserAct,
        patience,
      )
    }
    // Where a site has led that may not know them, the user is nobody.
    task.profile77 = answer!.state.profile ?? task.profile77
    lvNotePage(answer!.state, sessionId)
    noteSite(task, answer!.state.url)
    if (run) noteAnswer(task, run, deed, answer!)
    return answer as ActAnswer<Action>
  } catch (error) {
    if (codeOf(error) === 'SESSION_GONE') forgetSession(sessionId, whyOf(error))
    throw error
  }
}

function noteAnswer(task: BrowserTask, run: Run, deed: OwnDeed, answer: Acted): void {
  // Whoever opens an address that no link there has begins anew.
  const isLinked = (url: string) => run.seen?.page.elements.some(({ href }) => href === url) === true
  const isLed = deed.action === 'navigate' ? isLinked(deed.url) : !/^(?:back|forward)$/.test(deed.action)
  // A window is empty until it may be led on.
  const from = run.pageState?.url || run.lastAddress || ''
  if (isLed) noteWay(task, from, answer.state.url)
  run.lastAddress = answer.state.url || from
  run.pageState = answer.state
  noteShown(task, answer.shown, (answer as Partial<SnapshotTaken>).snapshot)
}

/** Only the first piece clicks the field: the others go on where it has ended. */
function eachPiece(deed: Deed): Deed[] {
  if (deed.action !== 'type' || !deed.text) return [deed]
  return inPieces(deed.text, mostTyped).map((text, place) =>
    place === 0 ? { ...deed, text } : { action: 'type', text },
  )
}
