import { failureLog, isStop } from '#core/guard'
import { NotLoaded } from '#core/late'
import { genEnd81 } from '#core/running'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { keepSent } from '#files/unread-files'
import { isTakenUpLater } from '#talk/pending-mark'
import { connectionLost, setStatus } from '#talk/status'
import type { Order, Turn } from '#talk/turn-record'
import { cleanUp } from '#turn/clean-up'
import { stages } from '#turn/stages'

/**
 * Runs a turn through its stages. However it ends, by its reply, early, or by a fault, the clean-up settles the
 * message's label. Nothing is awaited that is no promise, so the turn is registered before this first yields.
 */
export async function runTurn(order: Order): Promise<void> {
  const turn: Turn = {
    order,
    text: order.text,
    files: order.files,
    chatId: order.chatId,
    message: null,
    confirmed: false,
    pending: false,
  }
  try {
    for (const stage of stages) {
      const outcome = stage.run(turn)
      if ((outcome instanceof Promise ? await outcome : outcome) === 'ended') return
    }
  } catch (error) {
    // Nobody waits for a turn, so nobody else would hear of it.
    if (turn.generation?.stopped) turn.ending = 'stopped'
    else if (error instanceof NotLoaded && isTakenUpLater(turn)) waitForConnection(turn)
    else turn.ending = 'broken'
    if (!isStop(error)) failureLog.report('A turn', error)
  } finally {
    cleanUp(turn)
  }
}

/** The connection went before this part of the app had come: the turn has done nothing yet, and is taken up later. */
function waitForConnection(turn: Turn): void {
  turn.pending = true
  turn.ending = 'connection-lost'
  // Until somebody reads them, the message holds but their names.
  void keepSent(turn.files)
  if (turn.generation) genEnd81(turn.generation)
  if (turn.chatId !== state.currentChatId) return
  repaint()
  setStatus(connectionLost)
}
