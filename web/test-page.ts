// Speaks to the extension by itself, with none of the app's code: what is wrong here is wrong with the extension.

interface Answer {
  ok?: boolean
  error?: string
  /**
   * Whatever else an action answers with, such as `tab`, `tabs` or `text`, comes as unknown, so
   * each check has to narrow it before use.
   */
  [field: string]: unknown
}
interface Tab {
  id?: number
}
/**
 * `skip` wins over `pass`, and a verdict with neither counts as failed. A check can therefore give
 * up early by returning only a `detail`.
 */
interface Verdict {
  pass?: boolean
  skip?: boolean
  detail?: string
}
interface Runtime {
  sendMessage?(id: string, message: object, heard: (answer: Answer) => void): void
  lastError?: { message?: string }
}

/**
 * Expects the element to be in the page: the cast takes null out of the type, and the element type
 * is the caller's word, not checked.
 */
const byId = <Element extends HTMLElement>(id: string) => document.getElementById(id) as Element
const idField = byId<HTMLInputElement>('extId')
const buttons = ['runBtn', 'runBtn2'].map((id) => byId<HTMLButtonElement>(id))
const log = byId<HTMLTextAreaElement>('log')
const runtime = () => (globalThis as { chrome?: { runtime?: Runtime } }).chrome?.runtime

/**
 * The browser keeps storage apart for each origin, so an id saved under localhost is not found
 * under 127.0.0.1.
 */
const ID_KEY = 'vexora-test-ext-id'
/** At the other name of this machine: the extension does nothing where the app itself is. */
const target = Object.assign(new URL('/test-target.html', location.href), {
  hostname: location.hostname === 'localhost' ? '127.0.0.1' : 'localhost',
}).href
/** Kept for documentation by those who give out names. */
const example = { url: 'http://example.com/', words: 'Example Domain' }

/**
 * Turns the callback of the extension bridge into a promise. It rejects when the bridge is
 * missing, the id is empty or the message could not be delivered. An answer with `ok: false` still
 * resolves, so callers have to look at `ok` themselves. What is thrown in here becomes a rejection
 * too.
 */
function send(action: string, params: object = {}): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const host = runtime()
    if (!host?.sendMessage)
      throw new Error(
        'chrome.runtime.sendMessage is missing. Is the extension installed, and does this page come from the local test origin?',
      )
    const id = idField.value.trim()
    if (!id) throw new Error('No extension id — paste it from the Vexora popup first.')
    host.sendMessage(id, { type: 'vexora-command', action, params }, (answer) => {
      // Chrome sets `lastError` only while this callback runs, so it has to be read here, before
      // the answer is used.
      if (host.lastError) reject(new Error(host.lastError.message))
      else resolve(answer)
    })
  })
}

/**
 * JSON.stringify gives undefined for undefined, which would leave the detail without words.
 */
const json = (value: unknown) => JSON.stringify(value) ?? 'nothing'
const textOf = ({ text }: Answer) => (typeof text === 'string' ? text : '')
const listOf = <Item>(value: unknown) => (Array.isArray(value) ? (value as Item[]) : [])

/**
 * Shared by the checks: openTab sets it, those after it send it along up to closeTab, and each run
 * clears it first.
 */
let tabId: number | undefined

/** What the user does in the popup of the extension, or what is checked. */
type Step = { manual: string } | { name: string; expected: string; test(): Promise<Verdict> }

/**
 * Worked through from top to bottom, and the order matters. The refusal check comes before
 * Connect, the driving checks need the connection and the tab that openTab left, and the last ones
 * depend on Pause and Resume. A new check belongs where the extension is in the state it needs.
 */
const checks: Step[] = [
  {
    name: 'Bridge present',
    expected: 'chrome.runtime.sendMessage exists on this page',
    async test() {
      // Asks the runtime directly and not through `send`, so this check passes even while no
      // extension id has been entered.
      const pass = typeof runtime()?.sendMessage === 'function'
      const missing = 'missing: the extension is not installed, or this page is not served from an allowed origin'
      return { pass, detail: pass ? 'available' : missing }
    },
  },
  {
    name: 'getStatus answers',
    expected: 'ok:true with a status object',
    async test() {
      const { ok, status } = await send('getStatus')
      return { pass: ok === true && Boolean(status), detail: json(status) }
    },
  },
  {
    name: 'Driving refused while disconnected',
    expected: 'openTab returns ok:false, error not_connected',
    async test() {
      const { ok, status } = await send('getStatus')
      // With a connection already there, openTab would not be refused for want of one, so the
      // check is skipped rather than failed.
      if (ok && (status as { connected?: boolean })?.connected === true)
        return { skip: true, detail: 'already connected — disconnect in the popup and re-run for this check' }
      return refused('not_connected')
    },
  },
  { manual: 'Click Connect in the Vexora popup (click the Vexora toolbar icon, then Connect).' },
  {
    name: 'openTab (test target)',
    expected: 'ok:true, a tab id comes back',
    async test() {
      const { ok, tab, error } = await send('openTab', { url: target })
      const { id } = (tab ?? {}) as Tab
      if (ok && Number.isInteger(id)) tabId = id
      // `run` has cleared `tabId`, so it is defined here only if this very call brought back a
      // whole number as id.
      return { pass: tabId !== undefined, detail: json(tab ?? error) }
    },
  },
  {
    name: 'getCurrentTab',
    expected: 'the new tab is the active tab',
    async test() {
      const { ok, tab } = await send('getCurrentTab')
      return { pass: ok === true && (tab as Tab)?.id === tabId, detail: json(tab) }
    },
  },
  {
    name: 'listTabs contains the new tab',
    expected: 'the new tab id is in the list',
    async test() {
      const { ok, tabs } = await send('listTabs')
      const isThere = listOf<Tab>(tabs).some(({ id }) => id === tabId)
      return { pass: ok === true && isThere, detail: `tabs: ${Array.isArray(tabs) ? tabs.length : '?'}` }
    },
  },
  {
    name: 'readText finds the marker',
    expected: 'body text contains VEXORA-TEST-PAGE-OK and the name input is listed',
    async test() {
      const answer = await send('readText', { tabId })
      const elements = listOf<{ tag?: string }>(answer.elements)
      const marker = textOf(answer).includes('VEXORA-TEST-PAGE-OK')
      const input = elements.some(({ tag }) => tag === 'input')
      const detail = `marker=${marker}, input listed=${input}, elements=${elements.length}`
      return { pass: answer.ok === true && marker && input, detail }
    },
  },
  {
    name: 'click the button',
    expected: 'clicking "Click me" sets the result text to "clicked"',
    async test() {
      const clicked = await send('click', { tabId, text: 'Click me' })
      if (!clicked.ok) return { detail: json(clicked) }
      // Gives the target page 400 milliseconds to show its result before the text is read.
      await new Promise((goOn) => setTimeout(goOn, 400))
      const answer = await send('readText', { tabId })
      // The comparison minds the spelling: the button's own label, 'Click me', does not contain
      // 'clicked' and cannot pass for the result.
      const pass = answer.ok === true && textOf(answer).includes('clicked')
      return { pass, detail: pass ? 'result text is "clicked"' : 'result text did not change' }
    },
  },
  {
    name: 'type into the name field',
    expected: 'the name field ends up containing the typed word',
    async test() {
      const answer = await send('type', { tabId, selector: '#nameInput', text: 'heron' })
      // A missing value becomes the word 'undefined', which does not contain 'heron', so the check
      // fails without throwing.
      return { pass: answer.ok === true && String(answer.value).includes('heron'), detail: json(answer) }
    },
  },
  fills('fill the notes field', '#notes', 'hello notes', 'the notes field value becomes "hello notes"'),
  fills('fill the select', '#choice', 'beta', 'the select value becomes "beta"'),
  {
    name: 'scroll to the bottom',
    expected: 'scrollY moves past 1000px',
    async test() {
      try {
        const { ok, scrollY } = await send('scroll', { tabId, top: 99_999 })
        // The position reported back is judged, not the 99,999 asked for. If it is missing, Number
        // gives NaN, which is not above 1000, and the check fails.
        return { pass: ok === true && Number(scrollY) > 1000, detail: `scrollY=${scrollY}` }
      } finally {
        // Back to the top even when the scrolling failed. Should this call reject, its error
        // replaces the verdict above and the check fails.
        await send('scroll', { tabId, top: 0 })
      }
    },
  },
  {
    name: 'screenshot',
    expected: 'a jpeg data URL comes back',
    async test() {
      const answer = await send('screenshot', { tabId })
      const { ok, dataUrl } = answer
      const pass = ok === true && typeof dataUrl === 'string' && dataUrl.startsWith('data:image/jpeg')
      return { pass, detail: typeof dataUrl === 'string' ? `dataUrl length ${dataUrl.length}` : json(answer) }
    },
  },
  {
    name: 'navigate to example.com',
    expected: `the tab lands on example.com and readText sees "${example.words}"`,
    async test() {
      const gone = await send('navigate', { tabId, url: example.url })
      if (!gone.ok) return { detail: json(gone) }
      const answer = await send('readText', { tabId })
      const { ok, error, url } = answer
      const text = textOf(answer)
      const pass = ok === true && text.includes(example.words)
      // The detail carries the full length but only the first 120 characters of the text, so a
      // long page doesn't flood the log.
      const read = { ok, error, url, length: text.length, text: text.slice(0, 120) }
      return { pass, detail: `navigated complete=${gone.complete}, marker found=${pass}, readText=${json(read)}` }
    },
  },
  {
    name: 'closeTab',
    expected: 'the tab closes and disappears from listTabs',
    async test() {
      const closed = await send('closeTab', { tabId })
      if (!closed.ok) return { detail: json(closed) }
      const { ok, tabs } = await send('listTabs')
      const isThere = listOf<Tab>(tabs).some(({ id }) => id === tabId)
      return { pass: ok === true && !isThere, detail: isThere ? 'tab still listed' : 'tab gone from the list' }
    },
  },
  { manual: 'Click Pause in the Vexora popup.' },
  {
    name: 'Driving refused while paused',
    expected: 'openTab returns ok:false, error paused',
    test: () => refused('paused'),
  },
  { manual: 'Click Resume in the Vexora popup.' },
  {
    name: 'Driving works again after resume',
    expected: 'getStatus shows connected and not paused',
    async test() {
      const { ok, status } = await send('getStatus')
      const { connected, paused } = (status ?? {}) as { connected?: boolean; paused?: boolean }
      // Both are compared strictly: a status that leaves out `paused` fails, just like one that
      // says true.
      return { pass: ok === true && connected === true && paused === false, detail: json(status) }
    },
  },
]

/**
 * Passes only if openTab is turned down with exactly this code. Another error fails as much as
 * success does, so 'paused' is not taken for 'not_connected'.
 */
async function refused(code: string): Promise<Verdict> {
  const answer = await send('openTab', { url: target })
  return { pass: answer.ok === false && answer.error === code, detail: json(answer) }
}

/**
 * Builds a check that fills one field and wants exactly the same value back. `tabId` is read when
 * the check runs, not when the list is built, since no tab is open by then.
 */
function fills(name: string, selector: string, value: string, expected: string): Step {
  return {
    name,
    expected,
    async test() {
      const answer = await send('fill', { tabId, selector, value })
      return { pass: answer.ok === true && answer.value === value, detail: json(answer) }
    },
  }
}

function note(line: string): void {
  log.value += `${line}\n`
  log.scrollTop = log.scrollHeight
}

/**
 * Appends a row of five cells. The first three are filled here as plain text; the last two go back
 * empty, for the caller to fill once the outcome is known.
 */
function addRow(number: number, name: string, expected: string) {
  const row = byId<HTMLTableSectionElement>('results').insertRow()
  for (const text of [String(number), name, expected]) row.insertCell().textContent = text
  return { row, found: row.insertCell(), verdict: row.insertCell() }
}

/** However long the user takes. */
async function waitForUser(number: number, instruction: string): Promise<void> {
  const expected = 'You do this in the extension popup, then press Continue here.'
  const { row, found, verdict } = addRow(number, `MANUAL: ${instruction}`, expected)
  row.className = 'manual'
  const button = document.createElement('button')
  Object.assign(button, { type: 'button', textContent: 'Continue' })
  found.append(button)
  // The whole run rests on this promise, and nothing but the click ends it.
  await new Promise((goOn) => button.addEventListener('click', goOn, { once: true }))
  button.disabled = true
  // Setting the text also takes the button out of the cell.
  found.textContent = 'done by you'
  verdict.textContent = '—'
  note(`[MANUAL] ${instruction} — continued`)
}

/**
 * Clears what the last run left, then takes the steps strictly one after another, since they share
 * one tab and one extension. A failed check doesn't stop those after it. Manual steps get a row
 * but enter none of the three counts.
 */
async function run(): Promise<void> {
  byId('results').replaceChildren()
  log.value = ''
  byId('summary').textContent = ''
  tabId = undefined
  const count = { PASS: 0, FAIL: 0, SKIP: 0 }
  // Both buttons stay off until the end, so that no second run can change `tabId` and the table
  // under this one.
  for (const button of buttons) button.disabled = true
  for (const [place, check] of checks.entries()) {
    if ('manual' in check) {
      await waitForUser(place + 1, check.manual)
      continue
    }
    // Manual steps take a number too: Connect is the fourth entry and gets 4, so openTab after it
    // gets 5.
    const { found, verdict } = addRow(place + 1, check.name, check.expected)
    // A rejection, such as the one for a missing id, becomes a verdict with only a detail. That
    // counts as FAIL, and the loop goes on.
    const { pass, skip, detail } = await check.test().catch(({ message }: Error): Verdict => ({ detail: message }))
    const outcome = skip ? 'SKIP' : pass === true ? 'PASS' : 'FAIL'
    count[outcome] += 1
    found.textContent = detail || (outcome === 'FAIL' ? 'check returned false' : '')
    verdict.textContent = outcome
    // The class is 'pass' or 'fail'; a skipped check gets none.
    if (!skip) verdict.className = outcome.toLowerCase()
    note(`[${outcome}] ${check.name} — ${found.textContent}`)
  }
  const summary = `Done: ${count.PASS} passed, ${count.FAIL} failed, ${count.SKIP} skipped.`
  byId('summary').textContent = summary
  note(summary)
  for (const button of buttons) button.disabled = false
}

for (const button of buttons) button.onclick = () => void run()

byId('saveId').onclick = () => {
  const id = idField.value.trim()
  try {
    // Throws where the browser blocks storage or has no room left. Checks still work then, since
    // `send` reads the id from the field each time.
    localStorage.setItem(ID_KEY, id)
  } catch {
    // It holds until the page is left.
  }
  byId('bridgeState').textContent = `Extension ID saved: ${id || '(empty)'}`
}

try {
  // Reading can throw as well where storage is blocked. Without a saved id, the field and the
  // state line stay as they are.
  const id = localStorage.getItem(ID_KEY)
  if (id) {
    idField.value = id
    byId('bridgeState').textContent = `Extension ID loaded from this browser: ${id}`
  }
} catch {
  // Then it is typed.
}
