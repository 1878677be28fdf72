/**
 * What a page asks in a window of Chrome's own stands still until the user comes there, and so does whoever works in it for them. While they do, it is
 * asked within the page, where it can be read and pressed like all else: the page hears a no at first, and once somebody has agreed, the same control is
 * pressed again.
 */
export function askWithin(isAtWork: () => boolean): void {
  const { alert, confirm, prompt } = globalThis
  /** Presses what has led to the question. */
  let again: (() => void) | undefined
  let isLater = false
  let sheet: HTMLDialogElement | undefined
  const answers = new Map<string, string>()
  /** What it has only told so far, and may say before it asks. */
  const told = new Set<string>()

  function show(text: string, repeat?: () => void, given?: string): void {
    sheet?.remove()
    const own = document.createElement('dialog')
    const field = Object.assign(document.createElement('input'), { value: given ?? '', ariaLabel: text })
    const button = (label: string, press?: () => void) => {
      const one = Object.assign(document.createElement('button'), { type: 'button', textContent: label })
      one.addEventListener('click', () => {
        own.remove()
        press?.()
        told.clear()
      })
      return one
    }
    const agree = () => {
      answers.set(text, field.value)
      repeat?.()
      // “javascript:book(7)” is only run afterwards.
      setTimeout(() => answers.delete(text), isLater ? patience : 0)
    }
    for (const textContent of new Set([...told, text]))
      own.append(Object.assign(document.createElement('p'), { textContent }))
    if (given !== undefined) own.append(field)
    own.append(button('OK', agree), ...(repeat ? [button('Cancel')] : []))
    document.body.append(own)
    own.showModal()
    sheet = own
  }

  const notePress = ({ target }: Event) => {
    if (!(target instanceof HTMLElement) || sheet?.contains(target)) return
    again = () => target.click()
    isLater = target.closest('a[href^="javascript:" i]') !== null
  }
  const noteForm = ({ target, submitter }: SubmitEvent) => {
    isLater = false
    again = () => (target as HTMLFormElement).requestSubmit(submitter)
  }
  addEventListener('click', notePress, true)
  addEventListener('submit', noteForm, true)

  globalThis.alert = (text = '') => {
    if (!isAtWork()) return alert.call(globalThis, text)
    if (answers.size > 0 && told.has(`${text}`)) return
    told.add(`${text}`)
    show(`${text}`)
  }
  globalThis.confirm = (text = '') => {
    // Nothing was pressed, so nothing could be pressed again.
    if (!isAtWork() || !again) return confirm.call(globalThis, text)
    if (answers.has(`${text}`)) return true
    show(`${text}`, again)
    return false
  }
  globalThis.prompt = (text = '', given = '') => {
    if (!isAtWork() || !again) return prompt.call(globalThis, text, given)
    const answer = answers.get(`${text}`)
    if (answer === undefined) show(`${text}`, again, given)
    return answer ?? null
  }
}

/** In milliseconds, until a link with a script has run that. */
const patience = 500
