import { isSingleOrder } from '#browser/errands'
import { asksOnly, lvTaskNeedsResult10 } from '#browser/task/needs-result'
import { isFileOf } from '#browser/task/ordered-file'
import { lineOf, linesOf } from '#browser/task/page-lines'
import type { BrowserTask, PlannedStep, Snapshot, TaskGoal } from '#browser/task/task-record'
import { parseModelJson } from '#rules/answers/replies'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { keepInteractableFirst, thinViewReason } from '#rules/pages/page-view'
import { listOf, recordOf } from '#rules/record'
import { cut, oneLine, textOf } from '#rules/text'
import type { PageElement } from '#rules/wire/live-view-routes'

/** How a planner sees a page, and the list of what has to be proved before a task counts as done. */
const most = { elements: 220, text: 1500, goals: 10, goal: 90 }

export function lvSnapDigest5(page: Snapshot): string {
  const { url, title, text, headings, walls, elements, totalElements, viewport, textTruncated, textChars } = page
  const { kept, omitted } = keepInteractableFirst(elements, most.elements)
  const isPartial = page.elementsTruncated || omitted > 0
  const total = totalElements || elements.length
  const thin = thinViewReason({ elements, width: viewport?.w, height: viewport?.h })
  const lines = [
    `URL: ${url}`,
    `Title: ${title}`,
    `Headings: ${JSON.stringify(headings ?? [])}`,
    `Walls: ${JSON.stringify(walls ?? {})}`,
    `Text characters: ${textChars || text.length}`,
    `Total interactive elements: ${total}`,
    `Elements truncated: ${isPartial}`,
    omitted > 0 && `Elements omitted by planner cap: ${omitted} (interactable kept first)`,
    `Visible controls: ${total} (list ${isPartial ? 'partial' : 'complete'})`,
    textTruncated && `Page text is partial (${textChars ?? 0} characters total).`,
    thin && `View: ${thin}`,
    'Elements:',
    ...[...kept].sort((one, other) => (one.i ?? 0) - (other.i ?? 0)).map((one) => elementLine(one, url)),
    'Page text (start):',
    text.slice(0, most.text),
  ]
  return lines.filter((line) => line !== false && line !== '').join('\n')
}

function elementLine({ i, tag, type, text, x, y, disabled, href = '', ...others }: PageElement, url: string): string {
  const more = { ...others, href: withinSite(href, url) }
  const details = (['role', 'ariaLabel', 'placeholder', 'href', 'value'] as const).flatMap((name) =>
    // Many a name stands there for those who can't see the page as well.
    more[name] && (name === 'value' || more[name] !== text) ? ` ${name}="${more[name]}"` : [],
  )
  return `${i}: <${tag}${type ? ` ${type}` : ''}> "${text}"${details.join('')}${disabled ? ' disabled' : ''} @${x},${y}`
}

/** “/prices”: a slow model would read the name of the site with each of its hundred links. */
function withinSite(href: string, url: string): string {
  const site = URL.canParse(url) ? new URL(url).origin : ''
  return site && href.startsWith(`${site}/`) ? href.slice(site.length) : href
}

/** The control that a plan means by its number or by its label. */
export function lvElByRef5({ elements }: Pick<Snapshot, 'elements'>, ref: unknown): PageElement | null {
  const said = typeof ref === 'string' ? ref.trim() : ''
  const number = typeof ref === 'number' ? ref : said ? Number(said) : Number.NaN
  if (Number.isFinite(number)) return elements.find(({ i }) => i === number) ?? elements[number] ?? null
  const isSaid = (label = '') => label.toLowerCase() === said.toLowerCase()
  return (
    (said && (elements.find(({ text }) => isSaid(text)) ?? elements.find(({ ariaLabel }) => isSaid(ariaLabel)))) || null
  )
}

/** What no list of controls has can still be pressed by the words that stand on it, as a day in a calendar. */
export function wordsOn(page: Snapshot, { action, element, text }: PlannedStep): string {
  const words = element ?? text
  if (action !== 'click' || typeof words !== 'string' || lvElByRef5(page, element)) return ''
  return linesOf(page, page.text).form.includes(lineOf(words).form) ? words.trim() : ''
}

export interface Goals extends Array<TaskGoal> {
  overflow?: TaskGoal[]
  /** No model had a plan: these follow from the words alone. */
  planFailed?: boolean
}

export const countDone = ({ goals = [] }: BrowserTask): number => goals.filter(({ state }) => state === 'done').length

/** A task without goals has still to be planned. */
export const isDone = (task: BrowserTask): boolean => countDone(task) > 0 && countDone(task) === task.goals!.length

/** What needs no planner to be seen: that a site was reached, and that a file has come. */
export function tickGoals({ goals = [], downloads76 = [] }: BrowserTask, { url, status = 200 }: Snapshot): void {
  const here = bare(lvHost102(url))
  for (const goal of goals) {
    const { type, host = '', pattern = '' } = goal.check ?? { type: 'none' }
    const isThere = host ? here === bare(host) : pattern !== '' && url.toLowerCase().includes(pattern.toLowerCase())
    const isHere = downloads76.some((file) => isFileOf(goal, file))
    if ((type === 'url' && isThere && status < 400) || isHere) goal.state = 'done'
  }
}

const bare = (host: string) => host.toLowerCase().replace(/^www\./, '')

/** Asks a model. Nothing comes back when none answers. */
export type AskModel = (prompt: string, system: string) => Promise<string | null | undefined>

const attempts = 2

/** What has to be proved, in the order in which it is done. It never fails: without a model it goes by the words. */
export async function lvPlanGoals5(
  instruction: string,
  url: string,
  host: string,
  isStartPage: boolean,
  ask: AskModel,
): Promise<Goals> {
  const arrival: TaskGoal = { desc: cut(`Open ${host}`, most.goal), check: { type: 'url', host }, state: 'pending' }
  if (!isStartPage && !lvTaskNeedsResult10(instruction)) return [arrival]
  if (!isStartPage && asksOnly(instruction))
    return [arrival, { desc: cut(oneLine(instruction), most.goal), check: { type: 'none' }, state: 'pending' }]
  const pieces = instruction.split(between).map((piece) => piece.trim())
  if (!isStartPage && isSingleOrder(instruction)) {
    const desc = cut(oneLine(pieces.filter((piece) => !isDetail.test(piece)).join(', ')), most.goal)
    return [arrival, { desc, check: { type: 'none' }, state: 'pending', changes: true }]
  }
  const where = isStartPage ? '(no single address was named — the browser opens on its start page)' : `on ${url}`
  const first = isStartPage
    ? "The browser opens on its start page only because no single address was named — the start page is NEVER the destination. The first goal MUST be to navigate to the first site the instruction names and verify arrival on THAT site's host."
    : `The first goal MUST verify arrival on the requested host ${host}.`
  const prompt = `BROWSER TASK PLAN. The user asked the browser agent to do this ${where}:\n"${instruction}"\n\n${first} ${goalRules}`
  for (let attempt = 0; attempt < attempts; attempt += 1) {
    const goals = readGoals((await ask(prompt, system)) ?? '')
    if (goals.length > 0) return Object.assign(goals.slice(0, most.goals), { overflow: goals.slice(most.goals) })
  }
  const rest = pieces
    .filter((piece) => lvTaskNeedsResult10(piece) && !isDetail.test(piece))
    .map((piece): TaskGoal => ({ desc: cut(piece, most.goal), check: { type: 'none' }, state: 'pending' }))
  return Object.assign([arrival, ...rest].slice(0, most.goals), { planFailed: true })
}

/** "My name is Ann", an address, a number: nothing that could be done. */
const isDetail =
  /^(?:(?:my|i am|i'm|mein|meine|ich bin|ich heiße|mi|me llamo|soy) .*|\S+@\S+|[\d\s+./:-]+|我(?:叫|是|的).*)$/i

const between = /[,，、;；]|\s(?:and|und|y|et)\s|然后|然後/i

const system = 'You plan browser tasks. Reply with JSON only.'

/** The same for every task, and known to a model that has read it once. */
const goalRules = `Break the task into a checklist of at most 10 goals the agent can VERIFY from the page. Never substitute a search engine or a different host for the requested destination. For every request beyond simply opening the site, include a result goal that checks visible evidence of the requested outcome. Reaching the site, clicking a button, or typing alone is never completion: what was typed proves nothing, what the page says afterwards does. Reply with JSON only:
{"goals":[{"desc":"short step","check":{"type":"url","host":"example.com"}},{"desc":"...","check":{"type":"text","pattern":"words that must appear on the page"}},{"desc":"...","check":{"type":"auth"}}]}
Check types: "url" (host the page must be on), "text" (words that must be visible on the page when the step is done - copy 2 to 4 exact words the page will show, never a whole sentence; set "exact":true when the goal demands those exact words, word for word), "auth" (the user ends up signed in), "order" (the page shows the order was placed - copy the order number or confirmation words), "download" (a file was downloaded - name the file), "submitted" (a form was submitted - copy the confirmation words the page shows after). The first goal is usually reaching the site (type "url"). EVERY goal needs a check: for an action goal (click, type, go) the check is the result visible AFTER the action. A goal after which something on the site is different (ordered, sent, added, ticked, deleted, saved …) also has "changes":true. Never repeat the same goal twice. Write each desc in the language of the instruction.`

const checks: readonly unknown[] = ['url', 'text', 'auth', 'order', 'download', 'submitted']

function readGoals(answer: string): TaskGoal[] {
  const given = recordOf(parseModelJson(answer))
  const known = new Set<string>()
  return listOf(given.goals).flatMap((goal): TaskGoal[] => {
    const { desc, check, changes } = recordOf(goal)
    const name = cut(textOf(desc).trim(), most.goal)
    if (!name || known.has(name.toLowerCase())) return []
    known.add(name.toLowerCase())
    const isChange = changes === true && { changes: true as const }
    return [{ desc: name, check: readCheck(check), state: 'pending', ...isChange }]
  })
}

/** Models write an order's number as a number, and a whole address where only its host was asked for. */
function readCheck(check: unknown): NonNullable<TaskGoal['check']> {
  const { type, host, pattern, name, exact } = recordOf(check)
  if (!checks.includes(type)) return { type: 'none' }
  const site = textOf(host).trim()
  return {
    type: type as NonNullable<TaskGoal['check']>['type'],
    ...(site && { host: lvHost102(lvNormUrl102(site)) || site }),
    ...(textOf(pattern) && { pattern: textOf(pattern) }),
    ...(textOf(name) && { name: textOf(name) }),
    ...(exact === true && { exact }),
  }
}
