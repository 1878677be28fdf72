/*
 * Tries the questions, the sheet and the toasts in a page of their own, on a clock that moves only
 * when told. Each test starts with the focus on `promptInput`, so it can be seen to come back
 * there. A confirmation settles after its exit time or on a second press, so most tests press,
 * move the clock and then await; a prompt settles at once.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { closeSheet132, confirmDlg132, openSheet132, promptSheet176, toast132 } from '#kit/dialogs'
import { closeTopLayer } from '#kit/layers'
import { html } from '#kit/markup'
import { byId } from '#kit/page'
import { deviceWith } from '../../tests/support/device'
import { openPage } from '../../tests/support/page'

beforeEach(() => {
  vi.useFakeTimers()
  // Open layers are kept outside the page and would outlast it. Closing them also answers a
  // question that an earlier test left open, which would otherwise hold up the next one in line.
  while (closeTopLayer()) vi.runAllTimers()
  openPage()
  byId('promptInput').focus()
})

const isShown = (id: string) => !byId(id).classList.contains('hidden')
const press = (id: string) => byId(id).click()
/**
 * Sent from the focused element and bubbling, as a real key would be.
 */
const pressEscape = () =>
  document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
  )

describe('a question before something is lost', () => {
  test.each([
    ['confirmOk132', true],
    ['confirmCancel132', false],
  ])('%s answers %s once the dialog has gone', async (button, answer) => {
    const asked = confirmDlg132('Delete chat?', '“Lisbon” & more', 'Delete')
    // Cancel has the focus, so a careless Enter deletes nothing.
    expect(document.activeElement?.id).toBe('confirmCancel132')
    expect(byId('confirmBody132').textContent).toBe('“Lisbon” & more')
    press(button)
    expect(byId('confirmModal132').dataset.closing).toBe('true')
    // The answer is given only when the exit time is over, together with hiding the dialog and
    // giving back the focus.
    vi.advanceTimersByTime(180)
    expect(isShown('confirmModal132')).toBe(false)
    expect(document.activeElement?.id).toBe('promptInput')
    expect(await asked).toBe(answer)
  })

  test('Cancel right after Delete still cancels', async () => {
    const asked = confirmDlg132('', '', '')
    // Blank texts fall back to the usual title and label.
    expect([byId('confirmTitle132').textContent, byId('confirmOk132').textContent]).toEqual(['Are you sure?', 'Delete'])
    press('confirmOk132')
    // The second press finds the exit already running and settles at once with its own answer, so
    // the clock needn't move.
    press('confirmCancel132')
    expect(await asked).toBe(false)
  })

  test('where a stranger’s page brings it up, a second press says no yes', async () => {
    const asked = confirmDlg132('Open this page?', 'https://evil.example', 'Open', 'primary', 700)
    const [answered] = [vi.fn()]
    void asked.then(answered)
    // The button is still disabled, so this click is lost and starts no exit.
    press('confirmOk132')
    // One millisecond short of the 700. The async form also lets waiting promises run, so a wrong
    // answer would reach the spy.
    await vi.advanceTimersByTimeAsync(699)
    expect(answered).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    press('confirmOk132')
    vi.runAllTimers()
    expect(await asked).toBe(true)
  })

  test('whoever taps on and on in that page, as in a game, says no yes either', async () => {
    const asked = confirmDlg132('Open this page?', 'https://evil.example', 'Open', 'primary', 700)
    // Each pointerdown starts the 700 ms anew, and the taps come 200 ms apart. So the button is
    // still disabled after ten of them, though 2000 ms have passed.
    for (let taps = 0; taps < 10; taps += 1) {
      byId('confirmModal132').dispatchEvent(new Event('pointerdown', { bubbles: true }))
      press('confirmOk132')
      vi.advanceTimersByTime(200)
    }
    // Cancel has no rest and can be pressed all along.
    press('confirmCancel132')
    vi.runAllTimers()
    expect(await asked).toBe(false)
  })

  test('Escape and Back answer no and reach nothing below', async () => {
    const below = vi.fn()
    // Listening in the capture phase, it would hear the key on its way down, so Escape has to be
    // stopped before it gets to the document.
    document.addEventListener('keydown', below, true)
    for (const leave of [pressEscape, closeTopLayer]) {
      const asked = confirmDlg132('Delete chat?')
      leave()
      vi.runAllTimers()
      expect(await asked).toBe(false)
    }
    expect(below).not.toHaveBeenCalled()
    document.removeEventListener('keydown', below, true)
  })

  test('the next question waits for the answer to the first', async () => {
    const first = confirmDlg132('First?')
    const second = confirmDlg132('Second?')
    press('confirmOk132')
    // This settles the first question at once. The second isn't on the screen yet, so the press
    // can't answer it.
    press('confirmOk132')
    expect(await first).toBe(true)
    // The next question opens only after the promise of the first has settled, hence the wait.
    await vi.waitFor(() => expect(byId('confirmTitle132').textContent).toBe('Second?'))
    press('confirmCancel132')
    vi.runAllTimers()
    expect(await second).toBe(false)
  })

  test('a page without the dialog answers no', async () => {
    byId('confirmModal132').remove()
    expect(await confirmDlg132('Delete chat?')).toBe(false)
  })
})

describe('a question for a line of text', () => {
  const input = () => byId<HTMLInputElement>('promptInput176')
  const enter = () =>
    input().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))

  test('the text comes back as it was typed', async () => {
    const asked = promptSheet176('Rename chat', { initial: 'Lisbon', maxlength: 0 })
    vi.advanceTimersByTime(50)
    // The field gets the focus after 50 ms with its text selected, so the selection ends at 6, the
    // length of "Lisbon". A `maxlength` of 0 counts as none given and becomes 120.
    expect([document.activeElement, input().selectionEnd, input().maxLength]).toEqual([input(), 6, 120])
    input().value = ' x '
    enter()
    expect(await asked).toBe(' x ')
    // No clock is moved here: a prompt is hidden at once, without an exit time.
    expect([isShown('promptModal176'), document.activeElement?.id]).toEqual([false, 'promptInput'])
  })

  test('a blank answer is refused where one is needed', async () => {
    const asked = promptSheet176('Import', { requireNonEmpty: true })
    // Spaces alone count as blank. The refusal leaves the promise open, so Escape can still end it
    // with null.
    input().value = '   '
    press('promptOk176')
    expect(byId('notify20').textContent).toContain('Paste a link first')
    expect(isShown('promptModal176')).toBe(true)
    pressEscape()
    expect(await asked).toBeNull()
  })

  // The last of these is the backdrop, which counts only when it is itself the target of the
  // click.
  test.each(['promptCancel176', 'promptClose176', 'promptModal176'])('%s backs out', async (way) => {
    const asked = promptSheet176('')
    expect(byId('promptTitle176').textContent).toBe('Type a value')
    press(way)
    expect(await asked).toBeNull()
  })

  test('the third button does its own thing instead', async () => {
    const onFileButton = vi.fn()
    const asked = promptSheet176('Import', { fileButtonLabel: 'Choose a file', onFileButton })
    press('promptFileBtn187')
    expect(await asked).toBeNull()
    expect(onFileButton).toHaveBeenCalledOnce()
    // The set of elements is shared, so a prompt without such a button must not show the one from
    // before.
    void promptSheet176('Rename')
    expect(isShown('promptFileBtn187')).toBe(false)
  })
})

describe('the sheet', () => {
  test('shows its body, and is left by its button, its backdrop and Escape', () => {
    for (const leave of [() => press('sheetClose132'), () => press('sheet132'), pressEscape, closeTopLayer]) {
      const body = openSheet132('<About>', html`<button>Close</button>`, true)
      expect([byId('sheetTitle132').textContent, body?.children.length]).toEqual(['<About>', 1])
      // This click bubbles up to the sheet, but its target is the body, so it must not count as
      // one on the backdrop.
      body?.click()
      expect(byId('sheet132').dataset.closing).toBeUndefined()
      leave()
      vi.advanceTimersByTime(180)
      expect([isShown('sheet132'), document.activeElement?.id]).toEqual([false, 'promptInput'])
    }
  })

  test('one opened while the last is leaving stays', () => {
    openSheet132('One', html``)
    closeSheet132()
    // A second close finds nothing left to lower and returns, so it starts no second exit timer.
    closeSheet132()
    vi.advanceTimersByTime(100)
    openSheet132('Two', html``)
    // The first exit would have hidden the sheet 80 ms into this stretch. Opening it again has to
    // cancel that timer.
    vi.advanceTimersByTime(180)
    expect(isShown('sheet132')).toBe(true)
  })

  test('a question over it takes Escape first', async () => {
    openSheet132('Steps', html`<button id="step">Delete</button>`)
    byId('step').focus()
    const asked = confirmDlg132('Delete step?')
    pressEscape()
    vi.runAllTimers()
    // Only the question goes: the sheet stays, and the focus returns to the button inside it.
    expect([await asked, isShown('sheet132'), document.activeElement?.id]).toEqual([false, true, 'step'])
  })
})

describe('toasts', () => {
  const texts = () => Array.from(byId('toastWrap132').querySelectorAll('.toast-msg132'), (one) => one.textContent)

  test.each([
    [{ message: 'Copied' }, 'info', 'Copied'],
    [{ title: 'Copied' }, 'info', 'Copied'],
    [{ title: 'Chat', message: ' gone ', variant: 'success' }, 'success', 'Chat — gone'],
    [{ message: 'No', variant: 'error' }, 'error', 'No'],
  ] as const)('%o', (toast, kind, text) => {
    const shown = toast132(toast)!
    expect([texts(), shown.getAttribute('role')]).toEqual([[text], kind === 'error' ? 'alert' : 'status'])
    // An error stays for 8000 ms and the others for 3500, so this stops one millisecond before the
    // end. The 181 that follow are that one and the 180 of the exit.
    vi.advanceTimersByTime(kind === 'error' ? 7999 : 3499)
    expect(shown.dataset.closing).toBeUndefined()
    vi.advanceTimersByTime(181)
    expect(texts()).toEqual([])
  })

  test('a blank one shows nothing', () => {
    expect([toast132({ message: '  ', title: 'Chat' }), toast132({})]).toEqual([undefined, undefined])
  })

  test('its button ends it, at once where less motion is wanted', () => {
    const dismiss = () => byId('toastWrap132').querySelector('button')!.click()
    toast132({ message: 'Copied' })
    dismiss()
    // Pressed again during its exit, the toast neither goes sooner nor fails.
    dismiss()
    expect(texts()).toHaveLength(1)
    vi.advanceTimersByTime(180)
    expect(texts()).toHaveLength(0)
    // From here on the device asks for less motion, so the toast is gone without the clock moving.
    deviceWith('(prefers-reduced-motion: reduce)')
    toast132({ message: 'Copied' })
    dismiss()
    expect(texts()).toHaveLength(0)
  })
})
