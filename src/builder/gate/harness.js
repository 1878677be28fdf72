// Stands in front of a page that is tried out, in a frame without any connection. It tells the app what becomes of the
// page, and does there what a user would. The page can read and change all of this, so nothing in here is a secret.
{
  const own = document.currentScript
  const { token, seen } = own.dataset
  own.remove()

  const errors = []
  /** What the page wanted from elsewhere and didn't get here. It may be sound all the same. */
  const refused = new Set()
  const pause = (ms) => new Promise((wake) => setTimeout(wake, ms))
  const app = parent
  const tell = (type, more) => {
    const news = { __vexoraBuildGate20: token, type, errors: [...errors], refused: [...refused], ...more }
    app.postMessage(news, '*')
  }
  const note = (error, file = '') => {
    const text = error?.message ? `${error.name ?? 'Error'}: ${error.message}` : String(error)
    const [, named] = /project\/([^\s:)]+)/.exec(`${file}\n${error?.stack ?? ''}`) ?? []
    errors.push({ text: text.replace(/^Uncaught /, '').slice(0, 500), file: named ?? '' })
  }
  addEventListener('error', ({ error, message, filename }) => note(error ?? message ?? 'script error', filename))
  addEventListener('unhandledrejection', ({ reason }) => note(reason ?? 'unhandled rejection'))
  document.addEventListener('securitypolicyviolation', ({ effectiveDirective, blockedURI }) => {
    if (/script|connect|worker|frame/.test(effectiveDirective)) refused.add(blockedURI.slice(0, 200))
  })
  addEventListener('submit', (event) => event.preventDefault(), true)
  // A frame may open no dialogs, and whoever tries a page out wants to go on.
  Object.assign(window, { alert() {}, confirm: () => true, prompt: (_, usual) => usual ?? 'Sample' })

  if (!seen) {
    // The keys that the user types meanwhile belong to the app.
    HTMLElement.prototype.focus = function focus() {
      this.dispatchEvent(new FocusEvent('focus'))
      this.dispatchEvent(new FocusEvent('focusin', { bubbles: true }))
    }
    for (const name of ['show', 'showModal']) {
      HTMLDialogElement.prototype[name] = function show() {
        this.open = true
      }
    }
  }

  // biome-ignore lint/performance/useDomNodeTextContent: Nobody sees what is hidden.
  const textOf = (element) => element?.innerText ?? element?.textContent ?? ''
  const isVisible = (element) => Boolean(element?.getClientRects().length)
  const find = (selector) => {
    try {
      return document.querySelector(selector)
    } catch {
      return null
    }
  }
  const all = (selector) => [...document.querySelectorAll(selector)]

  function outline() {
    const text = textOf(document.body).trim()
    return {
      title: document.title.trim(),
      headings: all('h1, h2, h3')
        .slice(0, 20)
        .map((one) => `${one.tagName}: ${textOf(one).trim().slice(0, 120)}`),
      textLength: text.length,
      textSample: text.slice(0, 500),
      images: document.images.length,
      ids: all('[id]')
        .slice(0, 40)
        .map(({ id }) => id),
      // A game has nothing but its picture.
      shows: text !== '' || all('canvas, svg, img, video, input, button, textarea, select').some(isVisible),
      isHidden: document.hidden,
    }
  }

  function fill(control, value) {
    const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(control), 'value') ?? {}
    if (set) set.call(control, value)
    else control.value = value
    for (const name of ['input', 'change']) control.dispatchEvent(new Event(name, { bubbles: true }))
  }

  const isEditable = (element) => isVisible(element) && 'value' in element
  const steps = {
    async wait({ ms }) {
      await pause(Math.min(2000, Math.max(0, Number(ms) || 200)))
      return [true, 'waited']
    },
    assertText: ({ text }) =>
      textOf(document.body).includes(text) ? [true, 'text found'] : [false, `text not found: ${text}`],
    assertVisible({ selector, contains }) {
      const element = find(selector)
      const isThere = isVisible(element) && (!contains || textOf(element).includes(contains))
      return isThere ? [true, `visible: ${selector}`] : [false, `not visible: ${selector}`]
    },
    assertHidden: ({ selector }) =>
      isVisible(find(selector)) ? [false, `unexpectedly visible: ${selector}`] : [true, `hidden: ${selector}`],
    assertValue({ selector, value }) {
      const element = find(selector)
      const isSame = element && String(element.value ?? '') === String(value ?? '')
      return isSame ? [true, 'value matched'] : [false, `value did not match: ${selector}`]
    },
    click({ selector }) {
      const element = find(selector)
      if (!isVisible(element)) throw new Error(`not visible: ${selector}`)
      element.click()
      return [true, `clicked: ${selector}`]
    },
    fill({ selector, value }) {
      const element = find(selector)
      if (!isEditable(element)) throw new Error(`not an editable control: ${selector}`)
      fill(element, String(value ?? ''))
      return [true, `filled: ${selector}`]
    },
  }

  async function run(list) {
    const rows = []
    for (const step of list) {
      if (!Object.hasOwn(steps, step.action)) continue
      try {
        const [ok, detail] = await steps[step.action](step)
        rows.push({ ok, detail })
      } catch (error) {
        rows.push({ ok: false, detail: error.message })
        break
      }
      // Pages often draw a moment later.
      await pause(30)
    }
    return rows
  }

  const samples = {
    number: '1',
    range: '1',
    email: 'ann@example.com',
    url: 'https://example.com',
    date: '2026-01-15',
    time: '12:00',
  }
  const fields =
    'input:not([type=button], [type=submit], [type=reset], [type=checkbox], [type=radio], [type=file], [type=color], [type=hidden]), textarea'

  /** Types something everywhere and presses each button once, which shows those that lead nowhere. */
  async function tryAll() {
    const buttons = all('button, input[type=submit], input[type=button], [onclick]').slice(0, 25)
    for (const button of buttons) {
      if (!isVisible(button) || button.disabled) continue
      for (const field of all(fields)) {
        if (isEditable(field) && !field.value && !field.readOnly) fill(field, samples[field.type] ?? 'Sample')
      }
      button.click()
      await pause(20)
    }
  }

  addEventListener('message', async ({ source, data }) => {
    if (source !== app || data?.__vexoraBuildRun20 !== token || data.action !== 'run') return
    const { test } = data
    const rows = test.steps ? await run(test.steps) : await tryAll()
    await pause(100)
    tell('test-result', { id: test.id, steps: rows ?? [] })
  })
  addEventListener('load', async () => {
    await pause(450)
    tell('page-ready', outline())
  })
}
