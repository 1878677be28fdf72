import { failureLog, isStop } from '#core/guard'
import { cleanUp } from '#turn/clean-up'
import type { Order, Turn } from '#turn/context'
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
    turn.ending = turn.generation?.stopped ? 'stopped' : 'broken'
    if (!isStop(error)) failureLog.report('A turn', error)
  } finally {
    cleanUp(turn)
  }
}
