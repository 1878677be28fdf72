import { ownTabOf } from '#browser/chrome/held'
import { lv102 } from '#browser/live/record'
import { isSessionLocked } from '#browser/sessions'
import { lvIsDriving13 } from '#browser/task/runs'
import { bw27 } from '#browser/workspace/record'
import { type WorkspaceState, workspaceState } from '#browser/workspace/state'
import { guard } from '#core/guard'
import { state } from '#core/state'

type Receive = (state: WorkspaceState) => void

const receivers = new Set<Receive>()

/** Hears how things stand: at once, and after each change and each picture. Call the answer to hear no more. */
export function onWorkspace(receive: Receive): () => void {
  receivers.add(receive)
  receive(workspaceNow())
  return () => receivers.delete(receive)
}

/** After whatever has changed what the workspace shows. */
export function bwPublish27(): void {
  if (receivers.size === 0) return
  const now = workspaceNow()
  for (const receive of [...receivers]) guard('Showing the browser', () => receive(now), undefined)
}

function workspaceNow(): WorkspaceState {
  const { sessionId } = lv102
  const isLocked = sessionId !== null && isSessionLocked(sessionId)
  const own = sessionId === null ? ownTabOf(state.currentChatId ?? '') : null
  return workspaceState(lv102, bw27, { isDriven: lvIsDriving13(), isLocked, now: Date.now(), own })
}
