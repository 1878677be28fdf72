/*
 * Clears the stored memory after a press and a confirmation, then has the list painted again where
 * a painter is on offer.
 */
import { late } from '#core/late'
import { state } from '#core/state'
import { confirmDlg132 } from '#kit/dialogs'
import { findId } from '#kit/page'
import { clearMemory } from '#memory/forget'

export function wireMemoryClear(): void {
  findId('memoryClear69')?.addEventListener('click', () => void askToClear())
}

async function askToClear(): Promise<void> {
  const lists = [state.facts, state.formerFacts85, state.pendingFacts87]
  // A single pending or former fact is enough for the question to be asked.
  if (lists.every((list) => list.length === 0)) return
  const question = 'Delete every stored memory fact? Vexora will no longer use them.'
  if (!(await confirmDlg132('Clear all memory?', question, 'Delete'))) return
  clearMemory()
  late.renderMemory69?.()
}
