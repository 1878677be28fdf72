import { asksSomething } from '#browser/task/errand'
import { forgetLines, linesOf, wordsIn } from '#browser/task/page-lines'
import type { BrowserTask, Run, Snapshot, TaskGoal } from '#browser/task/record'
import { folded } from '#rules/asks/order-words'
import { anyOf } from '#rules/phrases'

/**
 * Whoever has a page asked something wants the answer. The steps to it ("find the field", "type the question") can't be
 * proved one by one, and are worth nothing without it: these rules tell the one from the others.
 */

export function lvAskShapedTask24(task?: BrowserTask | null): boolean {
  return asksSomething(task?.instruction)
}

export const checking =
  /^\s*(?:see|verify|confirm|check|ensure|prufe?|uberprufe?|stelle? sicher|verifica|comprueba|confirma|确认|確認|检查|核实)(?![a-z])/
const going =
  /^\s*(?:open|go to|navigate|visit|load|offne|gehe? (?:auf|zu)|besuche?|lade|abre|ve a|visita|打开|打開|访问|前往)(?![a-z])/
const asking = anyOf(
  `ask, answer, respond, reply, tell, say, find out, question, frag, frage, antwort, antworte, sag, finde heraus,
  pregunta, preguntar, respuesta, responde, averigua, 问, 提问, 回答, 答案, 回复`,
)
const preparing = anyOf(
  `locate, find, identify, click, type, enter, press, submit, ask, focus, open, go to, finde, suche, klicke, tippe, gib, drucke, sende, offne,
  encuentra, busca, haz clic, pulsa, escribe, envia, abre, 找到, 点击, 點擊, 输入, 輸入, 按, 提交, 打开`,
)
const awaiting =
  /(?<![a-z])(?:wait|read|see|get|receive|check|look|find|show|verify|watch for|warte|lies|zeige?|espera|lee|muestra)(?![a-z])[^.]{0,60}(?<![a-z])(?:response|answer|reply|result|antwort|ergebnis|respuesta|resultado)(?![a-z])|(?:等待|读取|查看|获取).{0,30}(?:回答|答案|回复|结果)/
const answering = anyOf('answer, response, reply, antwort, respuesta, 回答, 答案, 回复')
const leaving = /^\s*(?:return|close|scroll|dismiss|schliesse|cierra|vuelve|关闭|返回)(?![a-z])/

const isText = ({ check }: TaskGoal) => check?.type === 'text'

export function lvAskGoal24(goal: TaskGoal, task: BrowserTask): boolean {
  const desc = folded(goal.desc)
  return isText(goal) && !checking.test(desc) && asking.test(desc) && lvAskShapedTask24(task)
}

/** A step to something else, which no page proves. */
export function lvUiPrecursor23({ desc, check }: TaskGoal): boolean {
  return (check?.type ?? 'none') === 'none' && preparing.test(folded(desc))
}

/** What the whole task is for. */
export function lvAskAnswerGoal26(goal: TaskGoal, task: BrowserTask): boolean {
  if (!lvAskShapedTask24(task)) return false
  if (lvAskGoal24(goal, task)) return true
  const desc = folded(goal.desc)
  if (checking.test(desc) || going.test(desc)) return false
  return awaiting.test(desc) || answering.test(desc) || (goal === task.goals?.at(-1) && !leaving.test(desc))
}

export function lvAskActionGoal25(goal: TaskGoal, task: BrowserTask): boolean {
  if (lvAskGoal24(goal, task)) return true
  return isText(goal) && !checking.test(folded(goal.desc)) && goal === task.goals?.findLast(isText)
}

const loaded =
  /(?<![a-z])(?:confirm|ensure|check|wait for)(?![a-z])[^.]*(?<![a-z])(?:load|loaded|loading|ready|open|visible|appears?)(?![a-z])|(?<![a-z])(?:interface|page|site|app|chat)\s+(?:is\s+)?(?:loaded|ready|open)(?![a-z])/

/** Getting there, on the way to an answer. */
export function lvNavPrecursor24(goal: TaskGoal, task: BrowserTask): boolean {
  const isAim = (other: TaskGoal) => lvAskActionGoal25(other, task) || lvAskAnswerGoal26(other, task)
  const desc = folded(goal.desc)
  return (going.test(desc) || loaded.test(desc)) && Boolean(task.goals?.some((other) => other !== goal && isAim(other)))
}

const sending = /send|submit|(?<![a-z])ask(?![a-z])|senden|absenden|fragen|enviar|preguntar|发送|發送|提交|提问/i

/** Something went out to the page: typed, sent with a key, or with a button for it. */
export function hasSubmitted({ performed, detUsed }: Run): boolean {
  return (
    performed.some(({ kind, text }) => kind === 'type' || kind === 'key' || (kind === 'click' && sending.test(text))) ||
    Object.values(detUsed).includes('sent')
  )
}

/** Whether waiting longer may help: all that is missing are words that may still come. */
export function lvVerifyEligible19(task: BrowserTask, run: Run): boolean {
  const open = (task.goals ?? []).filter(
    (goal) => goal.state !== 'done' && !lvUiPrecursor23(goal) && !lvNavPrecursor24(goal, task),
  )
  return open.length > 0 && open.every(isText) && hasSubmitted(run)
}

/** The user has said yes to something that then went out, and its site has taken it. */
export const hasTaken = ({ taken = [] }: BrowserTask): boolean => taken.length > 0

/** Also before the task was begun anew: nobody wants it a second time. */
export const allTaken = ({ taken = [], takenBefore = [] }: BrowserTask): string[] => [...takenBefore, ...taken]

/** The question, or the form, has left. "Ask me anything" only invites to it. */
export function lvSent28(task: BrowserTask, run?: Run): boolean {
  if (hasTaken(task)) return true
  if (!run) return false
  const typedAt = run.performed.findIndex(({ kind }) => kind === 'type')
  const hasLeft = run.performed.some(({ kind, text, tag }, place) => {
    if (kind === 'key') return true
    if (kind !== 'click' || /ask me anything/i.test(text)) return false
    // Any button behind a field may be the one that sends it: "Go", "Los", a mere arrow.
    return sending.test(text) || (typedAt >= 0 && place > typedAt && /^(?:button|a)$/.test(tag))
  })
  return hasLeft || Object.values(run.detUsed).includes('sent')
}

const longest = { text: 60_000, words: 20_000, lines: 50_000, kept: 4000 }

/** What had been on the pages of a task until something was sent. */
interface Before {
  lines: Set<string>
  words: Set<string>
  /** Lines whose words nobody has asked for yet. */
  unread: string[]
}

const seenBefore = new WeakMap<BrowserTask, Before>()

function beforeOf(task: BrowserTask): Before {
  const known = seenBefore.get(task)
  if (known) return known
  const lines = linesOf(task, task.preSubmitText26 ?? '').lines.map(({ form }) => form)
  const before = { lines: new Set(lines), words: new Set(task.preTokens28), unread: lines }
  seenBefore.set(task, before)
  return before
}

/**
 * Keeps the page as it was seen last, and what had been on the pages until something was sent: only what is new since
 * then can be an answer to it.
 */
export function lvRememberSnap21(task: BrowserTask, page: Snapshot, run?: Run): void {
  if (run) {
    const deeds = run.performed.length + Number(run.userReturnedControl ?? 0)
    if (deeds !== run.seen?.deeds) run.before = run.seen?.page
    run.seen = { page, deeds }
  }
  const before = beforeOf(task)
  if (page.text) task.finalSnapText21 = page.text.slice(0, longest.text)
  if (page.url) task.finalSnapUrl21 = page.url
  if (lvSent28(task, run)) return
  let length = 0
  for (const { form } of linesOf(page, page.text).lines) {
    length += form.length
    if (before.lines.has(form) || before.lines.size >= longest.lines) continue
    before.lines.add(form)
    if (length < longest.text) before.unread.push(form)
  }
  task.preSubmitText26 = task.finalSnapText21
}

/** Once a task has ended, only the beginning of its last page is of use, for questions about it. */
export function forgetPages(task: BrowserTask): void {
  delete task.preSubmitText26
  delete task.preTokens28
  task.finalSnapText21 = task.finalSnapText21?.slice(0, longest.kept)
  seenBefore.delete(task)
  forgetLines(task)
}

/** The lines and words that had been there before. Words are only looked for once something was sent. */
export function seenUntilSent(task: BrowserTask): Pick<Before, 'lines' | 'words'> {
  const before = beforeOf(task)
  for (const form of before.unread.splice(0)) {
    if (before.words.size >= longest.words) break
    for (const word of wordsIn(form)) before.words.add(word)
  }
  // A run that goes on after a reload has seen none of those pages.
  if (before.words.size !== task.preTokens28?.length) task.preTokens28 = [...before.words]
  return before
}
