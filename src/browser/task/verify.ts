import { checking, hasTaken, lvAskAnswerGoal26, lvAskShapedTask24, lvSent28 } from '#browser/task/ask-goals'
import { isWriting } from '#browser/task/autopilot'
import { lvCreationRequest10, lvTaskNeedsResult10, lvTaskRequiresAction10, wantsDeed } from '#browser/task/errand'
import { lvAnswerLine25, lvFoundLineOK25, questionOf } from '#browser/task/evidence'
import { bindingWish, claim, hasHappened, hasSentOrder, isChange } from '#browser/task/happened'
import { type Doubts, doubtsAbout, isDenied, isFailure } from '#browser/task/page-doubts'
import { lineOf, linesOf, mayHold, shareOf, wordsIn, wordsOf } from '#browser/task/page-lines'
import type { BrowserTask, PlannedStep, Run, Snapshot, TaskGoal } from '#browser/task/record'
import { speaksOf } from '#browser/task/wishes'
import { lvHost102 } from '#rules/pages/browser-address'
import { oneLine } from '#rules/text'

/** What a page proves. Nothing here asks a model, and no word of one is believed that the page doesn't bear out. */

const formOf = (text: string) => lineOf(text).form
const bare = (host: string) => host.toLowerCase().replace(/^www\./, '')

/** A goal's own check holds on this page, and the line that shows it, where one does. */
export interface Proof {
  line?: string
}

export function lvGoalMet5(goal: TaskGoal, page: Snapshot, instruction: string, task: BrowserTask, run?: Run): boolean {
  return proofOf(goal, page, task.instruction === instruction ? task : { ...task, instruction }, run) !== null
}

export function proofOf(goal: TaskGoal, page: Snapshot, task: BrowserTask, run?: Run): Proof | null {
  const { type, host, pattern = '', name = '' } = goal.check ?? { type: 'none' }
  if (isFailure(page) || (type !== 'url' && isForOtherSite(goal, page, task))) return null
  const proved = (holds: boolean): Proof | null => (holds ? {} : null)
  switch (type) {
    case 'url':
      if (host) return proved(bare(lvHost102(page.url)) === bare(host))
      return proved(pattern !== '' && page.url.toLowerCase().includes(pattern.toLowerCase()))
    case 'text':
      return textProof(goal, page, task, run)
    case 'order':
      return hasSentOrder(task, run) ? newsProof(formOf(pattern), page, task, run) : null
    case 'submitted':
      if (pattern) return changeProof(formOf(pattern), goal, page, task, run)
      return proved(hasChangedSince(page, task, run))
    case 'auth':
      return proved(isSignedIn(page))
    case 'download': {
      const wanted = formOf(pattern || name)
      return proved((task.downloads76 ?? []).some((file) => formOf(file.name).includes(wanted)))
    }
    default:
      return null
  }
}

/** "bulbs" for bulbs.example, and for what it is called in another country. */
function siteName(url: string): string {
  const parts = lvHost102(url).toLowerCase().split('.').slice(0, -1)
  return parts.reduce((name, part) => (part !== 'www' && part.length >= name.length ? part : name), '')
}

/** Of several shops each has a price, and that of the first is no proof for the second. */
function isForOtherSite({ desc }: TaskGoal, { url }: Snapshot, { urls170 = [] }: BrowserTask): boolean {
  const names = urls170.length > 1 ? urls170.map(siteName).filter((name) => name.length > 2) : []
  const here = siteName(url)
  const form = formOf(desc)
  return names.includes(here) && !form.includes(here) && names.some((name) => form.includes(name))
}

function textProof(goal: TaskGoal, page: Snapshot, task: BrowserTask, run?: Run): Proof | null {
  const pattern = formOf(goal.check?.pattern ?? '')
  // A mere "$" stands before any price.
  if (!/[\p{L}\p{N}]/u.test(pattern)) return null
  const doubts = doubtsAbout(page)
  const isHeld = doubts.fields.some((value) => value.includes(pattern))
  if (isHeld && isToBeWritten(goal.desc, page) && !claim.test(pattern)) return {}
  if (isDeed(goal, task)) return changeProof(pattern, goal, page, task, run)
  const isNews = claim.test(pattern)
    ? hasDone(task, run) || lvTaskRequiresAction10(task)
    : isChange(goal) && !task.changed
  if (isNews) return newsProof(pattern, page, task, run)
  // What was asked stands on the page because it was asked there.
  if (isHeld || hasTyped(task, run)) {
    const others = formOf(goal.desc).replaceAll(pattern, ' ')
    const typed = run?.performed.flatMap(({ kind, text }) => (kind === 'type' ? text : [])).join(' ')
    const question = questionOf(`${task.instruction ?? ''} ${typed ?? ''} ${others}`, task)
    const words = wordsIn(pattern)
    if ((words.size >= 2 || lvAskAnswerGoal26(goal, task)) && shareOf(words, question.words) >= 0.8)
      return answeredAfter(pattern, goal, page, question, doubts)
  }
  const proof = shown(pattern, page, doubts, goal.check?.exact)
  return proof && goal === task.goals?.at(-1) && asksAmount(task) ? amountProof(pattern, page, doubts) : proof
}

/** "Flats" doesn't say how many there are: a number has to stand beside it, or right below. "Subtotal" is no total. */
function amountProof(pattern: string, page: Snapshot, { drafts }: Doubts): Proof | null {
  const { lines } = linesOf(page, page.text)
  const words = wordsIn(pattern)
  for (const [place, line] of lines.entries()) {
    if (drafts.has(line) || shareOf(words, wordsOf(line)) < enough) continue
    if (/\d/.test(line.text)) return { line: line.text }
    const below = lines[place + 1]?.text ?? ''
    if (/^\P{L}*\d/u.test(below)) return { line: `${line.text} ${below}` }
  }
  return null
}

/** Words prove a change once it has happened. Where its site has taken it, they may have stood there before. */
function changeProof(form: string, goal: TaskGoal, page: Snapshot, task: BrowserTask, run?: Run): Proof | null {
  if (!hasHappened(goal.desc, page, task, run)) return null
  const proof = newsProof(form, page, task, run)
  const isTaken = task.changed || hasTaken(task)
  if (isTaken && !proof && !claim.test(form)) {
    const doubts = doubtsAbout(page)
    // A list that one chooses from shows it as its value.
    return doubts.fields.includes(form) ? {} : shown(form, page, doubts, true)
  }
  if (isTaken) return proof
  // Nothing has left the page: then it has to say so, or no longer show what was to go.
  const binding = bindingWish(goal.desc)
  if (proof && (claim.test(formOf(proof.line ?? '')) || binding === 'delete')) return proof
  return binding === null && isNew(form, task, run) ? entryProof(form, page, run) : null
}

/** A list that lives in the browser alone: what was typed stands on it, and its field is free for the next. */
function entryProof(form: string, page: Snapshot, run?: Run): Proof | null {
  const { text = '', into = '' } =
    run?.performed.findLast((done) => done.kind === 'type' && formOf(done.text).includes(form)) ?? {}
  const isFree = page.elements.some((field) => into !== '' && field.text === into && !field.value)
  const { drafts } = doubtsAbout(page)
  const line = linesOf(page, page.text).lines.find((one) => one.form === formOf(text) && !drafts.has(one))
  return isFree && line ? { line: line.text } : null
}

const writing =
  /^(?:type|enter|write|fill|choose|select|schreibe?|fulle?|wahle?|escribe|rellena|introduce|elige|selecciona|输入|填|选择|写)/
const putting = /^(?:put|set|gib|trage?)(?![a-z])/

/** "Put milk on the list" wants more than that it stands in a field, unless that field is called so. */
function isToBeWritten(desc: string, { elements }: Snapshot): boolean {
  const form = formOf(desc)
  if (!putting.test(form)) return writing.test(form)
  const fields = elements.filter(({ tag }) => /^(?:input|textarea|select)$/.test(tag))
  const names = fields.map(({ text, ariaLabel = '', placeholder = '' }) => `${text} ${ariaLabel} ${placeholder}`)
  const labels = wordsIn(formOf(names.join(' ')))
  return [...wordsIn(form)].some((word) => labels.has(word) || /^(?:field|box|feld)$/.test(word))
}

const hasTyped = (task: BrowserTask, run?: Run) =>
  hasTaken(task) || run?.performed.some(({ kind }) => kind === 'type') === true

const hasDone = (task: BrowserTask, run?: Run) =>
  hasSentOrder(task, run) ||
  Boolean(run?.performed.some(({ kind, isAside }) => !isAside && /^(?:click|key|setfile)$/.test(kind)))

const enoughBehind = 15

/** The question on the page is only worth something with what follows it. */
function answeredAfter(
  pattern: string,
  { desc }: TaskGoal,
  page: Snapshot,
  question: ReturnType<typeof questionOf>,
  { drafts, buttons }: Doubts,
): Proof | null {
  const { lines } = linesOf(page, page.text)
  const at = lines.findIndex((line) => line.form.includes(pattern) && !drafts.has(line))
  if (at < 0) return null
  const rest = lines.slice(at + 1)
  if (checking.test(formOf(desc))) {
    const behind =
      lines[at]!.form.split(pattern).pop()! +
      rest
        .slice(0, enoughBehind)
        .map(({ form }) => form)
        .join('')
    return behind.replace(/\s/g, '').length >= enoughBehind ? {} : null
  }
  const own = [lineOf(lines[at]!.text), ...rest]
  const answer = own.find((line) => !drafts.has(line) && !buttons.has(line.form) && lvAnswerLine25(line, question))
  return answer ? { line: answer.text } : null
}

const enough = 0.6

function shown(pattern: string, page: Snapshot, { drafts, fields }: Doubts, isExact = false): Proof | null {
  const { form, lines } = linesOf(page, page.text)
  if (form.includes(pattern)) {
    const line = lines.find((one) => one.form.includes(pattern) && !drafts.has(one))
    if (line) return { line: line.text }
    return lines.some((one) => one.form.includes(pattern)) || fields.some((value) => value.includes(pattern))
      ? null
      : {}
  }
  const words = wordsIn(pattern)
  if (isExact || words.size < 2 || !mayHold(form, words, enough)) return null
  const numbers = [...words].filter((word) => /^\d/.test(word))
  // Together in one line: on a long page any words can be found somewhere.
  const line = lines.find(
    (one) => mayHold(one.form, words, enough) && !drafts.has(one) && isAlike(wordsOf(one), words, numbers),
  )
  return line ? { line: line.text } : null
}

const isAlike = (own: ReadonlySet<string>, words: ReadonlySet<string>, numbers: readonly string[]) =>
  shareOf(words, own) >= enough && numbers.every((number) => own.has(number))

/** That something has happened is proved by words that came with it, and that neither an advert nor the user has written. */
function newsProof(pattern: string, page: Snapshot, task: BrowserTask, run?: Run): Proof | null {
  // Some pages show the end before it has come, and the user has said no to it.
  if (run?.isRefused && !hasTaken(task)) return null
  if (!pattern || !hasDone(task, run) || !isNew(pattern, task, run)) return null
  const { drafts, isAdvert } = doubtsAbout(page)
  // What was written stands there because it was typed, until its site has taken it.
  const typed = hasTaken(task)
    ? []
    : (run?.performed.filter(({ kind }) => kind === 'type') ?? []).map(({ text }) => formOf(text))
  const words = wordsIn(pattern)
  const line = linesOf(page, page.text).lines.find((one) => {
    const isThere =
      one.form.includes(pattern) ||
      (words.size >= 2 && mayHold(one.form, words, 1) && shareOf(words, wordsOf(one)) === 1)
    return (
      isThere &&
      !drafts.has(one) &&
      !isDenied(one.form, pattern) &&
      !typed.some((text) => text.includes(pattern)) &&
      !isAdvert(one)
    )
  })
  return line ? { line: line.text } : null
}

/** It hadn't been there before the latest deed, nor before anything was sent. */
function isNew(form: string, task: BrowserTask, run?: Run): boolean {
  const hadBefore = run?.before && linesOf(run.before, run.before.text).form.includes(form)
  return !hadBefore && !(lvSent28(task, run) && stoodBefore(form, task))
}

const stoodBefore = (form: string, task: BrowserTask) => linesOf(task, task.preSubmitText26 ?? '').form.includes(form)

/** Without words to look for: the page is another one, and what was typed has gone from its fields. */
function hasChangedSince(page: Snapshot, task: BrowserTask, run?: Run): boolean {
  const { preSubmitText26 } = task
  if (!hasTaken(task) || !preSubmitText26 || page.text.startsWith(preSubmitText26)) return false
  const { fields } = doubtsAbout(page)
  const typed = run?.performed.filter(({ kind, text }) => kind === 'type' && text).map(({ text }) => formOf(text)) ?? []
  return !fields.some((value) => typed.some((text) => value.includes(text)))
}

const signIn =
  /^(?:sign ?in|log ?in|anmelden|einloggen|iniciar sesion|entrar|connexion|se connecter|accedi|登录|登入|登錄|ログイン)$/

function isSignedIn({ walls, url, text, elements }: Snapshot): boolean {
  const isDoor = /\/(?:login|signin|sign-in|auth)(?:[/?#]|$)/i.test(url)
  const isThere = text.trim() !== '' && !walls?.captcha
  return isThere && !walls?.password && !isDoor && !elements.some((element) => signIn.test(formOf(element.text)))
}

/** What the task is there for, where that is more than to know something. */
const isDeed = (goal: TaskGoal, task: BrowserTask) =>
  isAboutDeed(goal) ||
  (goal === task.goals?.at(-1) && (isChange(goal) || lvTaskRequiresAction10(task)) && !lvAskAnswerGoal26(goal, task))

const isAboutDeed = ({ desc, check }: TaskGoal) =>
  check?.type === 'order' || check?.type === 'submitted' || bindingWish(desc) !== null || wantsDeed(desc)

const shortest = { letters: 4, signs: 2 }

/**
 * The goals that the planner's quotes prove. A quote has to stand on the page to the letter; after something was sent, it
 * must not have stood there before; and while what was typed hasn't been sent, nothing is proved by it.
 */
export function quotedGoals(task: BrowserTask, run: Run, page: Snapshot, step: PlannedStep): Map<TaskGoal, string> {
  const { goals = [] } = task
  const isSent = lvSent28(task, run)
  const proved = new Map<TaskGoal, string>()
  if (isFailure(page)) return proved
  const { form: text } = linesOf(page, page.text)
  const doubts = doubtsAbout(page)
  for (const { goal: number, quote } of step.proofs ?? []) {
    const goal = goals[number - 1]
    const words = formOf(quote)
    const least = /^[ -~]*$/.test(words) ? shortest.letters : shortest.signs
    if (!goal || words.length < least || !text.includes(words)) continue
    const { type } = goal.check ?? { type: 'none' }
    const mustHappen = isDeed(goal, task)
    // What answers the user is worth telling, though a page has proved it before.
    if (goal.state === 'done' && (mustHappen || isMereTitle(words, page))) continue
    if (type === 'url' || type === 'auth' || type === 'download' || isForOtherSite(goal, page, task)) continue
    if (mustHappen) {
      if (!changeProof(words, goal, page, task, run)) continue
    } else {
      const isNews = claim.test(words) || (isChange(goal) && !task.changed)
      if (hasTyped(task, run) && !isSent) continue
      if (isNews ? !newsProof(words, page, task, run) : isSent && stoodBefore(words, task)) continue
      if (!shown(words, page, doubts, true) || (isMereTitle(words, page) && asksAmount(task))) continue
      // The question come back, or a menu, is no answer.
      if (hasTyped(task, run) && lvAskAnswerGoal26(goal, task) && !lvFoundLineOK25(task, quote)) continue
    }
    if (goal.after !== undefined && !speaksOf(goal, lineAround(words, page), text, run)) continue
    proved.set(goal, oneLine(quote))
  }
  return proved
}

const amounts =
  /(?<![a-z])(?:how (?:much|many|warm|cold|long|high|far|late|old|big|tall|deep|often)|what time|when|price|costs?|total|balance|summe|kontostand|saldo|hoe (?:laat|veel|lang|ver|hoog)|hoeveel|wanneer|wie (?:viele?|lange?|hoch|weit|warm|kalt|spat|alt|tief|oft)|wann|kostet|kosten|preis|cuant[oa]s?|cuando|a que hora|precio|combien|quand|a quelle heure|prix|quant[oiae]|quando|a che ora|prezzo)(?![a-z])|多少|几点|什么时候|价格|いくら|何時|いつ/

/** "Weather" doesn't say how warm it will be. */
const isMereTitle = (words: string, { headings, title }: Snapshot) =>
  !/\d/.test(words) && [title, ...(headings ?? [])].some((heading) => formOf(heading) === words)
const asksAmount = ({ instruction = '' }: BrowserTask) => amounts.test(formOf(instruction))

/** A short quote is understood by the line it stands in, and a mere number by the label above it. */
function lineAround(words: string, page: Snapshot): string {
  const { lines } = linesOf(page, page.text)
  const at = lines.findIndex(({ form }) => form.includes(words))
  if (at < 0) return words
  const { form } = lines[at]!
  return /\p{L}{3}|\p{scx=Han}/u.test(form) ? form : `${lines[at - 1]?.form ?? ''} ${form}`
}

/** Steps that no page can show: done once all others are, if something like them was done. */
export function goalsBetween(task: BrowserTask, run: Run, page: Snapshot): TaskGoal[] {
  const { goals = [] } = task
  const text = linesOf(page, page.text).form
  const credited: TaskGoal[] = []
  const isDone = (goal: TaskGoal) => goal.state === 'done' || credited.includes(goal)
  for (const goal of goals) {
    if (isDone(goal) || (goal.check?.type ?? 'none') !== 'none' || goal.unverifiable) continue
    if (goals.length < 2 || lvAskAnswerGoal26(goal, task) || !goals.every((other) => other === goal || isDone(other)))
      continue
    // What was to be bought was not when its name was clicked.
    if (!hasTaken(task) && lvTaskRequiresAction10({ instruction: goal.desc })) continue
    const desc = formOf(goal.desc)
    const { after } = goal
    const wasDone = run.performed.slice(after).some(({ kind, text: done }) => {
      const form = formOf(done)
      if (form.length < (/^[ -~]*$/.test(form) ? 3 : 2)) return false
      if (after !== undefined) return desc.includes(form)
      return (
        desc.includes(form) ||
        form.includes(desc.slice(0, 24)) ||
        (kind === 'type' && isWriting.test(desc) && text.includes(form))
      )
    })
    if (wasDone || run.detUsed[goal.desc] === 'sent') credited.push(goal)
  }
  return credited
}

const locating = /(?<![a-z])(?:locate|find|identify|finde|suche|encuentra|localiza)(?![a-z])|找到|定位/
const field =
  /(?<![a-z])(?:input|field|search box|text ?box|composer|eingabefeld|suchfeld|textfeld|feld|campo|cuadro)(?![a-z])|输入框|搜索框|文本框/

/** Whoever has typed a question that the page has answered had found the field for it. */
export function lvLocateImplied17(task: BrowserTask, run: Run): TaskGoal[] {
  const { goals = [] } = task
  const hasWritten = run.performed.some(({ kind }) => kind === 'type') || Object.keys(run.detUsed).length > 0
  const shownGoals = goals.filter(({ state, check }) => state === 'done' && check?.type === 'text')
  const isAsked =
    shownGoals.some(({ desc }) => isWriting.test(formOf(desc))) || (shownGoals.length > 0 && lvAskShapedTask24(task))
  if (!hasWritten || !isAsked) return []
  return goals.filter(({ state, desc }) => state !== 'done' && locating.test(formOf(desc)) && field.test(formOf(desc)))
}

/** Whether a page has given more than its address: without a list, what was found on the way counts. */
export function lvHasVerifiedResult10(task: BrowserTask, lines?: readonly string[]): boolean {
  const found = lines ?? [...(task.answerLines26 ?? []), ...(task.found14 ?? [])]
  if (found.some((line) => lvFoundLineOK25(task, line))) return true
  const proves = ({ state, check }: TaskGoal) =>
    state === 'done' && (check?.type === 'auth' || (check?.type === 'text' && Boolean(check.pattern)))
  return !lvAskShapedTask24(task) && Boolean(task.goals?.some(proves))
}

/** The task may not be called done, though its goals are: nothing shows what was asked for. */
export function lvCompletionBlocked10(task: BrowserTask, run?: Run, lines?: readonly string[]): boolean {
  const { instruction = '', goals = [] } = task
  if (!lvAskShapedTask24(task) && !lvTaskNeedsResult10(instruction)) return false
  const isProved = goals.some(
    ({ state, check }) => state === 'done' && check && check.type !== 'url' && check.type !== 'none',
  )
  if (!isProved && !lvHasVerifiedResult10(task, lines)) return true
  if (run && wantsDeed(instruction) && !hasHappened(instruction, { text: task.finalSnapText21 ?? '' }, task, run))
    return true
  const tellsOfDeed = (goal: TaskGoal) => isAboutDeed(goal) || claim.test(formOf(goal.check?.pattern ?? ''))
  if (task.unclear?.length && !goals.some((goal) => goal.state === 'done' && tellsOfDeed(goal))) return true
  return Boolean(run) && lvTaskRequiresAction10(task) && !hasDone(task, run) && !hasTyped(task, run)
}

export function lvCompletionBlockReason10(task: BrowserTask): string {
  if (lvAskShapedTask24(task)) return 'The page did not provide a verified answer.'
  const what = lvCreationRequest10(task) ? 'the requested item was created' : 'the requested result happened'
  const article = lvCreationRequest10(task) ? 'show evidence that' : 'provide evidence that'
  return `The page did not ${article} ${what}. A click, typed value, or key press alone is not proof.`
}
