/*
 * Carries out one planned step in the live page and answers with a line that says what was done.
 * `lvDoAction76` picks the deed by the step's action, and the deed finds its control in the
 * snapshot that the step was planned from. Whatever can't be done is thrown, for the caller to put
 * into words for the next plan. A deed that adds to `run.performed` does so after its input, so
 * that a step which threw leaves no entry there. Scrolling, finding and noting add none.
 */
import { lv102 } from '#browser/live/record'
import { codeOf, whyOf } from '#browser/live/worker'
import { lvAct102 } from '#browser/run/act'
import { hasLeave } from '#browser/run/ask-for-leave'
import { giveFile } from '#browser/run/files'
import { alone, landed, lvClickTool40, lvScrollTool40, lvTypeTool40 } from '#browser/run/input'
import { lvScreenshotTool39 } from '#browser/run/kept-pictures'
import { lvMarkCursor13 } from '#browser/run/picture'
import type { Done } from '#browser/run-action'
import { lvElByRef5, wordsOn } from '#browser/task/checklist'
import { codeAsked } from '#browser/task/code-fields'
import { CODE_MARK } from '#browser/task/code-store'
import { lvCodeConsume107, lvCodePeek107 } from '#browser/task/codes'
import { lineOf, linesOf } from '#browser/task/page-lines'
import type { Performed, PlannedStep, Run, Snapshot } from '#browser/task/task-record'
import type { BrowserTask } from '#chats/browser-cards'
import type { Message } from '#core/records'
import { pause } from '#relay/deadline'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { cut, oneLine } from '#rules/text'
import type { PageElement } from '#rules/wire/live-view-routes'
import { verifiedLookup106 } from '#tools/search/verified-pages'

/** Whatever a step needs to be carried out. */
export interface Situation {
  message: Message
  run: Run
  /** The page that the step was planned from. */
  page: Snapshot
}

type Deed = (task: BrowserTask, step: PlannedStep, around: Situation) => Promise<string>

/**
 * In milliseconds. `text` is only what `waitFor` falls back on: a step may name its own time, up
 * to two minutes.
 */
const patience = { key: 60_000, page: 75_000, text: 30_000, betweenLooks: 700 }

/** In pixels. A planner has the whole text of a page: it reads on for what only comes then. */
const furtherDown = 1800

/** What a planner may ask for; each answers with a line for the card. All else is refused. */
const deeds: Partial<Record<PlannedStep['action'], Deed>> = {
  async click(task, step, { run, page, message }) {
    // Words are clicked as words, without a control from the snapshot. So the entry has an empty
    // tag, and no place is known that could be marked.
    const words = wordsOn(page, step)
    if (words) {
      landed(await lvClickTool40(task, { text: words }))
      perform(run, { kind: 'click', text: words, tag: '' })
      return `Clicked "${cut(oneLine(words), 60)}"`
    }
    const control = found(page, step, 'the control I planned to click is no longer on the page')
    landed(await lvClickTool40(task, control))
    const { tag, text, href } = control
    perform(run, { kind: 'click', text, tag, ...(href && { href }) })
    mark(message, page, control)
    return `Clicked "${nameOf(control)}"`
  },

  async type(task, step, { run, page, message }) {
    // A step that names no field types without one. One that names a field which is gone throws,
    // and nothing is typed.
    const field =
      step.element === undefined ? null : found(page, step, 'the field I planned to type into is no longer on the page')
    const text = step.text ?? ''
    // This comes before anything is kept of the text, so `task.filled` and `run.replaced` learn
    // nothing of a code.
    if (text.includes(CODE_MARK)) {
      await typeCode(message, run, text, field, page)
      return `Typed the code into ${field ? nameOf(field) : 'the code field'}`
    }
    // Only a step that replaces has an old value to keep, and it is kept for a textarea alone, as
    // a pair of the field's name and what stood in it.
    const old = step.replaces ? field?.value : ''
    if (old && field?.tag === 'textarea') run.replaced = [...(run.replaced ?? []), [nameOf(field), old]]
    // What the page sends of it at the first letter is judged by it already.
    task.filled = filledWith(task, field, text)
    landed(await lvTypeTool40(task, text, field, text, step.replaces))
    perform(run, { kind: 'type', text, tag: field?.tag ?? '', ...(field && { into: nameOf(field) }) })
    run.field = field
    if (field) mark(message, page, field)
    return `Typed "${cut(oneLine(text), 40)}"${field ? ` into ${nameOf(field)}` : ''}`
  },

  async navigate(task, { url = '' }, { message, run, page }) {
    const named = lvNormUrl102(url)
    // A planner makes up where a product may stand. What no page has named gives way to what was read before.
    const isKnown = !task.liveCheck106 || page.elements.some(({ href }) => href === named)
    // The address is settled before its host is read, so the user is asked about the site that is
    // really opened. Without `liveCheck106` every address counts as known, and nothing is looked
    // up.
    const address = (!isKnown && verifiedLookup106(named, task.instruction ?? '')) || named
    const host = lvHost102(address)
    if (!address) throw new Error("that address can't be opened")
    if (
      host !== task.host &&
      !(await hasLeave(message, run, 'visit', host, (words) => words('question.visit', { host })))
    )
      throw new Error(`visits to ${host} are not allowed`)
    const go = async (): Promise<Done> => {
      try {
        const { state } = await lvAct102(task, { action: 'navigate', url: address }, { ms: patience.page })
        return { url: state.url, summary: `Went to ${host}` }
      } catch (error) {
        // A failure becomes a value with its words and code, so that `landed` gets it in the same
        // way as the outcome of a click.
        return { error: whyOf(error), code: codeOf(error) || undefined }
      }
    }
    landed(await alone(task, 'navigate', go))
    perform(run, { kind: 'navigate', text: host, tag: '' })
    return `Went to ${host}${address === named ? '' : ' (the verified address for that store)'}`
  },

  async screenshot({ sessionId, statusTaskId30 = null, mcTabId19: mcTabId }, _, { run }) {
    landed(await lvScreenshotTool39(sessionId ?? '', statusTaskId30, { mcTabId }))
    perform(run, { kind: 'screenshot', text: 'Screenshot captured', tag: '' })
    return 'Took a screenshot'
  },

  async locate(task, { description = '', point }, { run, page, message }) {
    // The point alone says where to tap. The description only goes along as the text, and the
    // entry is that of an ordinary click.
    if (!point) throw new Error('nobody has looked at the page')
    landed(await lvClickTool40(task, { ...point, text: description }))
    perform(run, { kind: 'click', text: description, tag: '' })
    mark(message, page, point)
    return `Found "${cut(oneLine(description), 80)}" by sight and tapped it`
  },

  async setfile(task, step, around) {
    // A control that isn't found is not refused here, as it is for a click: `giveFile` gets
    // whatever the lookup gave.
    const name = await giveFile(task, step, lvElByRef5(around.page, step.element), around)
    perform(around.run, { kind: 'setfile', text: name, tag: '' })
    return `Attached "${name}" to the file input`
  },

  async scroll(task) {
    // `readOn` may repeat this step four times, which makes 7200 pixels at most.
    landed(await lvScrollTool40(task, furtherDown))
    return 'Scrolled down'
  },

  async find(task, { text = '' }, { page }) {
    const wanted = text.toLowerCase()
    // An empty text would be part of every line, so it counts as not found.
    const lines = wanted ? page.text.split('\n').filter((line) => line.toLowerCase().includes(wanted)) : []
    const quoted = `"${cut(oneLine(text), 60)}"`
    if (lines.length === 0) return `Could not find ${quoted} on this page`
    const element = page.elements.find((one) => one.text.toLowerCase().includes(wanted))
    // From the middle of the window: a control at 1500 in a window 800 high is 1100 further down,
    // and a negative distance leads up. The text may also stand where no control has it. Then
    // nothing is scrolled, and the line says so.
    const distance = element ? Math.round(element.y - page.viewport.h / 2) : 0
    const isThere = element && (distance === 0 || (await lvScrollTool40(task, distance)).ok)
    const count = lines.length > 1 ? ` (${lines.length} matches)` : ''
    return `Found ${quoted}${count} — ${cut(oneLine(lines[0]!), 120)}${isThere ? '' : ' (the page did not scroll to it)'}`
  },

  async note(_, { text = '' }, { page }) {
    const quoted = cut(oneLine(text), 200)
    // A planner can only note what the page says. Both sides are compared by their `form`, and
    // words that it made up are thrown back.
    if (!linesOf(page, page.text).form.includes(lineOf(quoted).form)) throw new Error(`"${quoted}" isn't on this page`)
    return `Found: ${quoted}`
  },

  async key(task, { key = 'Enter' }, { run }) {
    await lvAct102(task, { action: 'key', key }, { ms: patience.key })
    perform(run, { kind: 'key', text: key, tag: '' })
    return `Pressed ${key}`
  },

  async waitFor(task, { text = '', timeoutMs = patience.text }, { run }) {
    const end = Date.now() + Math.min(timeoutMs, 120_000)
    const quoted = cut(oneLine(text), 60)
    // It may come with the very answer that the page was left to wait for.
    run.hearsAllAt = run.pageState?.url
    await lvAct102(task, { action: 'waitready', timeoutMs: 500 }, { ms: patience.key })
    while (!run.stopped) {
      const { snapshot } = await lvAct102(task, { action: 'snapshot' }, { ms: patience.key })
      // The text is looked for before the time is checked, so what comes with the last look still
      // counts. An empty text is found at once.
      if (snapshot.text.toLowerCase().includes(text.toLowerCase())) break
      // What the page waits for itself: the user is asked before the next step.
      if (run.pageState?.held?.length) return `Waited for "${quoted}", but the page first wants to send something`
      if (Date.now() >= end) throw new Error(`"${quoted}" did not appear on the page`)
      await pause(patience.betweenLooks, run.stop.signal)
    }
    perform(run, { kind: 'wait', text: quoted, tag: '' })
    return `Waited for "${quoted}"`
  },
}

/** What stood in the field before has made room. */
function filledWith({ filled = [] }: BrowserTask, field: PageElement | null, text: string): BrowserTask['filled'] {
  const name = field ? nameOf(field) : 'Text'
  // A second text for “Name” takes the place of the first. Fields that have nothing but their tag
  // for a name can't be told apart, so two of the name “input” both stay, as does what was typed
  // without a field. The latest 20 are kept.
  const others = filled.filter(([other]) => other !== name || !field || name === field.tag)
  return [...others, [name, cut(text, 200)] as const].slice(-20)
}

/** The code itself goes to the page alone: neither the card nor a planner learns it. */
async function typeCode(
  message: Message,
  run: Run,
  text: string,
  field: PageElement | null,
  page: Snapshot,
): Promise<void> {
  // It is consumed only at the very end: if typing throws, that is never reached.
  const code = lvCodePeek107(message)
  if (!code) throw new Error('the user has not sent the code yet')
  // Noted before it is typed, since `look` hands these codes to `withoutCodes` before it keeps a
  // snapshot, and a try that fails halfway may have left some of it in the page.
  run.codes = [...(run.codes ?? []), code]
  const { fields = [] } = codeAsked(page, true) ?? {}
  // One box for each character, if the step means the first of them: of “4829” and four boxes, the
  // “4” goes into the first and the “9” into the last. In any other case the whole text goes into
  // one field, with the mark replaced by the code.
  const boxes = fields.length === code.length && fields[0]?.i === field?.i ? fields : []
  for (const [place, box] of boxes.entries()) landed(await lvTypeTool40(message.lvTask!, code[place]!, box, CODE_MARK))
  if (boxes.length === 0)
    landed(await lvTypeTool40(message.lvTask!, text.replaceAll(CODE_MARK, code), field, CODE_MARK))
  perform(run, { kind: 'type', text: CODE_MARK, tag: field?.tag ?? '', ...(field && { into: nameOf(field) }) })
  run.field = field
  lvCodeConsume107(message)
}

/** Carries out one step. The answer tells what was done; whatever didn't work is thrown. */
export async function lvDoAction76(task: BrowserTask, step: PlannedStep, around: Situation): Promise<string> {
  // Only the table's own names count. A word like “constructor” would otherwise find what every
  // object inherits.
  const deed = Object.hasOwn(deeds, step.action) ? deeds[step.action] : undefined
  if (!deed) throw new Error(`unknown action ${step.action} (valid: ${Object.keys(deeds).join(', ')}, done, stuck)`)
  return deed(task, step, around)
}

function found(page: Snapshot, { element }: PlannedStep, otherwise: string): PageElement {
  const control = lvElByRef5(page, element)
  if (!control) throw new Error(otherwise)
  return control
}

function perform(run: Run, done: Performed): void {
  // Others read this list: `look` waits longer for an answer once its length has changed, and
  // `findAgain` settles for a shorter rest when the last entry is typing into something other than
  // a select.
  run.performed.push(done)
}

function nameOf({ text, placeholder, tag }: PageElement): string {
  // `filledWith` relies on the tag coming last: a name equal to it means that the field has no
  // other.
  return cut(oneLine(text || placeholder || tag), 60)
}

/** The user sees where. */
function mark(message: Message, { viewport }: Snapshot, { x, y }: Pick<PageElement, 'x' | 'y'>): void {
  // Only for the message whose task is the current one in `lv102`, and not for what lies below the
  // window: at a height of 800, a control at 1200 gets no mark.
  if (lv102.taskMsg !== message || y > viewport.h) return
  lvMarkCursor13(x, y)
}
