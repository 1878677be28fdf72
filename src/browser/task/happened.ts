import { hasTaken, seenUntilSent } from '#browser/task/ask-goals'
import { lvTaskRequiresAction10 } from '#browser/task/errand'
import { lineOf } from '#browser/task/page-lines'
import type { BrowserTask, Run, Snapshot, TaskGoal } from '#browser/task/record'
import { type Binding, bindingOf } from '#rules/pages/binding-labels'

/** Whether something has really changed there. Its site knows that, and a page only says so. */

/** "Order placed", "gespeichert", "已提交": the page says that something has happened. */
export const claim =
  /(?<![a-z])(?:complete|completed|placed|confirmed|confirmation|success|successful|successfully|sent|submitted|received|thank you|thanks|registered|created|saved|added|deleted|removed|published|booked|reserved|paid|accepted|uploaded|subscribed|updated|signed in|logged in|bestatigt|bestatigung|erfolgreich|abgeschlossen|gesendet|verschickt|eingegangen|aufgegeben|danke|erstellt|gespeichert|hinzugefugt|geloscht|veroffentlicht|gebucht|reserviert|bezahlt|hochgeladen|angemeldet|registriert|confirmad[oa]|exito|completad[oa]|enviad[oa]|recibid[oa]|gracias|cread[oa]|guardad[oa]|anadid[oa]|agregad[oa]|eliminad[oa]|publicad[oa]|reservad[oa]|pagad[oa]|realizad[oa]|registrad[oa]|merci|confirmee?|envoyee?|enregistree?)(?![a-z])|成功|完成|已(?:提交|发送|發送|确认|確認|保存|创建|删除|支付|下单|预订|加入|添加|发布|收到)|感谢|谢谢/

/**
 * What a wish does for good. Its verb stands at the beginning, or at the end as in "Termin löschen": "Find the post about
 * the boat" sends nothing.
 */
export function bindingWish(wish: string): Binding | null {
  const words = wish.trim().split(/\s+/)
  const last = words.at(-1) ?? ''
  return bindingOf(words.slice(0, 2).join(' ')) ?? (/(?:en|[aei]r)$/.test(last) ? bindingOf(last) : null)
}

/** Its site has taken it, or the user has done it themselves. */
export const hasSentOrder = (task: BrowserTask, run?: Run): boolean =>
  hasTaken(task) || run?.userReturnedControl === true

/** Something is to be different afterwards: there words that stood on the page before say nothing. */
export const isChange = ({ desc, changes }: TaskGoal): boolean =>
  changes === true || lvTaskRequiresAction10({ instruction: desc })

/**
 * What is bought or sent has left the page, and its site has taken it. A list that lives in the browser alone loses an entry
 * without a word to anybody: there the entry is gone, and nothing more has come for a while.
 */
export function hasHappened(wish: string, { text }: Pick<Snapshot, 'text'>, task: BrowserTask, run?: Run): boolean {
  const binding = bindingWish(wish)
  const names = binding === 'delete' ? namesIn(`${wish}\n${task.instruction}`) : []
  const lines = text.split('\n')
  if (names.length > 0 && names.every((name) => lines.some((line) => holds(line, name)))) return false
  if (hasSentOrder(task, run)) return true
  if (!run || run.isRefused || binding === 'buy' || binding === 'send') return false
  if (binding !== 'delete' && task.changed) return true
  if (run.restedAfter !== run.performed.length) return false
  const before = [...seenUntilSent(task).lines]
  return binding !== 'delete' || names.some((name) => before.some((line) => line.includes(name)))
}

/** "Delete “Milk”" */
const namesIn = (text: string) =>
  [...text.matchAll(/["“„«「]([^"”“»」]{2,60})["”“»」]/g)].map(([, name]) => lineOf(name!).form)

/** "“Milk” was removed" only speaks of it. */
function holds(line: string, name: string): boolean {
  const { form } = lineOf(line)
  return form.includes(name) && !claim.test(form)
}

const undo =
  /^(?:undo|ruckgangig(?: machen)?|widerrufen|deshacer|annuler|annulla|desfazer|ongedaan maken|cofnij|отменить|撤销|撤銷|元に戻す|실행 취소)$/

/** Such a page says that it's done, and does it only when the offer is gone. */
export const offersUndo = ({ elements }: Pick<Snapshot, 'elements'>): boolean =>
  elements.some(({ text }) => undo.test(lineOf(text).form))
