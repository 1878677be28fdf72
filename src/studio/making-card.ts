/*
 * Puts a card into a chat message whose picture or video was ordered: a running clock while it is
 * being made, and afterwards the reason why nothing came, with a way to try again. The message
 * holds only the id of the run, and the card is drawn from the run in the shared state. The
 * presses find the run by the same id.
 */
import { addPieces, addPresses, type Press, whenRowStands } from '#chats/messages/row-parts'
import { late, onFirstCall } from '#core/late'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { html } from '#kit/markup'
import { shouldQueue } from '#relay/connection'
import { genStartClock136 } from '#studio/clocks'
import { genArtFor138 } from '#studio/colours-until-there'
import { makerOf } from '#studio/makers'
import { notMade, studioSays } from '#studio/says'
import type { RunRecord } from '#studio/types'

/**
 * Adds the field to the shared `Message` type from here, so the core needn't know of the studio.
 */
declare module '#core/records' {
  interface Message {
    /** The order whose picture will stand here, by its id. */
    making?: string
  }
}

/**
 * The import sits inside a function, so drawing a card doesn't load the ordering code.
 */
const { genCancelRun136, orderAgain } = onFirstCall(() => import('#studio/order'), 'genCancelRun136', 'orderAgain')

/**
 * Undefined for a message without an order, and also when the run is no longer in the log; no card
 * is drawn then.
 */
const runOf = (id?: string) => (id ? state.genRuns136.list.find((run) => run.id === id) : undefined)

addPieces({
  making: (message, chat) => {
    const run = runOf(message.making)
    const row = run?.rows[0]
    if (!run || !row) return null
    const words = studioSays(chat, message)
    if (row.status === 'running') {
      const look = `--ratio: ${run.ratio || 1}; background: ${genArtFor138(run.id, run.kind)}`
      const doing = shouldQueue() ? words('waits') : words(`making.${run.kind}`)
      return html`<div class="making" style="${look}"><span role="status">${doing}</span><span class="gen-run-clock136" data-gen-started="${run.createdAt}"></span><button type="button" class="button quiet" data-stop-making>${words('cancel')}</button></div>`
    }
    // Only null counts, which means that nobody makes this. While it is still unknown, `makerOf`
    // gives undefined and the button stays away.
    const connect =
      makerOf(run.model) === null &&
      html`<button type="button" class="button" data-connect-maker>${words('connect')}</button>`
    return html`<div class="card card-line"><span>${notMade(words, row)}</span>${connect}<button type="button" class="button" data-make-again>${words('again')}</button></div>`
  },
})

addPresses({
  'data-stop-making': ({ message }) => genCancelRun136(message.making ?? ''),
  'data-make-again': again,
  'data-connect-maker': () => late.openSettingsScreen76?.('settings-makers'),
})

/** Those that another order has taken the place of: a double click comes before that stands in the message. */
const replaced = new WeakSet<RunRecord>()

async function again({ message }: Press): Promise<void> {
  const run = runOf(message.making)
  if (!run || replaced.has(run)) return
  // Noted before the wait, so the second click of a double click already returns above. The set is
  // weak and doesn't keep deleted runs in memory.
  replaced.add(run)
  await orderAgain(run)
}

// The words of a running card depend on `shouldQueue()`, so it must be painted again when the
// connection is back.
window.addEventListener('vexora:reconnected', repaint)

whenRowStands((row) => {
  if (row.querySelector('.gen-run-clock136')) genStartClock136()
})
