/*
 * Mounts the real detail screen of a connector in a bare page and gives a test handles to read and
 * operate it. `detailScreen` resets the state, stubs `fetch` and reroutes the opening of screens,
 * all before `open` is called. Requests go to `asked`, and replies come from `answers`, which the
 * test may still change while the screen is open. It has to be called inside a test, since it
 * registers its own cleanup.
 */
import { expect, onTestFinished, vi } from 'vitest'
import '#connectors/screens'
import { openConnDetail64 } from '#connectors/service-screen'
import { late } from '#core/late'
import { fillScreen, leaveScreen, screenElement } from '#kit/screen'
import { isScreen, settingNamed } from '#kit/settings-table'
import { useDeployment } from '#relay/deployment'
import { freshState } from '../../tests/support/fresh-state'

type Answer = object | ((body: Record<string, unknown>) => object | Promise<object>)

/** The screen of a connector, with a server that says what a test wants, by the last step of each path. */
export function detailScreen(answers: Record<string, Answer> = {}) {
  freshState()
  useDeployment({ relay: 'http://localhost/relay', token: '', origin: 'http://localhost', liveView: '' })
  document.body.innerHTML = '<div id="notify20"></div>'
  const asked: [path: string, body: Record<string, unknown>][] = []
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit = {}) => {
    // The base address lets relative addresses be parsed too; it is ignored for absolute ones.
    const path = new URL(address, 'http://here').pathname.split('/').at(-1)!
    const sent = typeof body === 'string' ? JSON.parse(body) : {}
    asked.push([path, sent])
    const answer = answers[path]
    // A path without an answer gets a plain success, so a test names only the replies it cares
    // about.
    return Response.json(typeof answer === 'function' ? await answer(sent) : (answer ?? { ok: true }))
  })
  const left: string[] = []
  late.openSettingsScreen76 = (id) => {
    const screen = settingNamed(id)
    // Only the detail screen is really filled. The id of another one is noted in `left`, so a test
    // can see where a press led.
    if (id !== 'connDetail76' || !isScreen(screen)) return void left.push(id)
    screenElement(screen).classList.add('open')
    void fillScreen(screen)
  }
  onTestFinished(() => {
    vi.unstubAllGlobals()
    leaveScreen('connDetail76')
    document.body.replaceChildren()
  })

  // Skips whatever lies within a hidden element, so a test can't press or fill what a user would
  // not see.
  const seen = <Found extends HTMLElement>(selector: string) =>
    Array.from(document.querySelectorAll<Found>(selector)).filter((element) => !element.closest('[hidden]'))
  return {
    answers,
    asked,
    /** The other screens that were opened. */
    left,
    /** Whatever was sent to this path. */
    sent: (path: string) => asked.flatMap(([where, body]) => (where === path ? [body] : [])),
    async open(id: string) {
      openConnDetail64(id)
      // The screen is filled asynchronously; without this wait the first look at it could find
      // nothing.
      await expect.poll(() => document.querySelector(`[data-key="${id}"]`)).not.toBeNull()
    },
    text: () => document.querySelector('#connDetailBody')?.textContent?.replace(/\s+/g, ' ') ?? '',
    buttons: () => seen('button').map(({ textContent }) => textContent.trim()),
    press(name: string) {
      const button = seen('button').find(({ textContent }) => textContent.trim() === name)
      if (!button) throw new Error(`There is no button "${name}".`)
      button.click()
    },
    /** Into the first field that is seen with these words. */
    type(placeholder: string, text: string) {
      const field = seen<HTMLInputElement>('input, textarea').find((one) => one.placeholder.startsWith(placeholder))
      if (!field) throw new Error(`There is no field "${placeholder}".`)
      field.value = text
    },
  }
}
