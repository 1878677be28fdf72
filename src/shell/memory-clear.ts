import { late } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import { confirmDlg132 } from '#kit/dialogs'
import { findId } from '#kit/page'

export function wireMemoryClear(): void {
  findId('memoryClear69')?.addEventListener('click', () => void clearMemory())
}

/** Former facts and owed lessons go too, or what was cleared would come back. */
async function clearMemory(): Promise<void> {
  const lists = [state.facts, state.formerFacts85, state.pendingFacts87]
  if (lists.every((list) => list.length === 0)) return
  const question = 'Delete every stored memory fact? Vexora will no longer use them.'
  if (!(await confirmDlg132('Clear all memory?', question, 'Delete'))) return
  for (const list of lists) list.length = 0
  state.factMeta72 = {}
  save()
  late.renderMemory69?.()
}
