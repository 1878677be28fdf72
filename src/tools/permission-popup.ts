import './permission-popup.late.css'
import { raise } from '#kit/layers'
import { html, paint } from '#kit/markup'
import { closeMenu } from '#kit/menus'
import { byId, findId, isComposing } from '#kit/page'
import type { Rule } from '#tools/permission-store'
import type { ToolsSays } from '#tools/says'

export interface Answer {
  isAllowed: boolean
  /** To be remembered. */
  rule: Rule | null
  /** What the user wants instead. */
  note?: string
}

interface Question {
  title: string
  detail: string
  /** It is about one site, and any answer but "Allow once" holds there from now on. */
  isForSite: boolean
  /** The user wants to be asked each time, so a yes can't be for good. */
  isEachTime: boolean
  /** What a rule says by now: the same question may stand in another tab, and be answered there. */
  decided(): boolean | undefined
  /** What wanted to know has been stopped. */
  signal?: AbortSignal | undefined
  words: ToolsSays
}

/** A press in the first moment was meant for what stood there before. */
const unready = 400

/** Shows the question over everything else until it is answered. */
export function showPermissionPopup({
  title,
  detail,
  isForSite,
  isEachTime,
  decided,
  signal,
  words,
}: Question): Promise<Answer> {
  const popup = findId('permPop6') ?? makePopup()
  // Above all that is open already. A menu would hang over the answers.
  closeMenu()
  document.body.append(popup)
  const [note, buttons] = [byId<HTMLInputElement>('permNote6'), byId('permButtons6')]
  byId('permTitle6').textContent = title
  byId('permDetail6').textContent = detail
  byId('permAlways6').textContent = isForSite ? words('permission.alwaysHere') : words('permission.always')
  byId('permAlways6').classList.toggle('hidden', isEachTime)
  byId('permNever6').textContent = isForSite ? words('permission.neverHere') : words('permission.never')
  byId('permOnce6').textContent = words('permission.once')
  byId('permDenyNote6').textContent = words('permission.deny')
  note.placeholder = words('permission.wish')
  note.setAttribute('aria-label', words('permission.wish'))
  note.value = ''
  popup.classList.remove('hidden')
  buttons.inert = true
  const readying = setTimeout(() => (buttons.inert = false), unready)

  return new Promise((resolve) => {
    const listening = new AbortController()
    const answer = (given: Answer) => {
      listening.abort()
      clearTimeout(readying)
      popup.classList.add('hidden')
      note.value = ''
      lower()
      resolve(given)
    }
    const refuse = (wish?: string) =>
      answer({ isAllowed: false, rule: isForSite ? 'never' : null, ...(wish && { note: wish }) })
    const refuseWithNote = () => {
      const wish = note.value.trim().slice(0, note.maxLength)
      if (wish) refuse(wish)
      else note.focus()
    }
    const presses: Record<string, () => void> = {
      permDenyNote6: refuseWithNote,
      permOnce6: () => answer({ isAllowed: true, rule: null }),
      permAlways6: () => answer({ isAllowed: true, rule: 'always' }),
      permNever6: () => refuse(),
    }
    const { signal: answered } = listening
    for (const [id, press] of Object.entries(presses)) byId(id).addEventListener('click', press, { signal: answered })
    const onKey = (event: KeyboardEvent) => {
      if (event.key === 'Enter' && !isComposing(event)) refuseWithNote()
    }
    note.addEventListener('keydown', onKey, { signal: answered })
    const look = () => {
      const isAllowed = decided()
      if (isAllowed !== undefined) answer({ isAllowed, rule: null })
    }
    window.addEventListener('storage', look, { signal: answered })
    const giveUp = () => answer({ isAllowed: false, rule: null })
    signal?.addEventListener('abort', giveUp, { signal: answered })
    // On none of the controls: whoever is just typing must not answer with it.
    const lower = raise(popup, { close: () => refuse(), focus: popup.querySelector<HTMLElement>('.dialog') })
    if (signal?.aborted) giveUp()
  })
}

function makePopup(): HTMLElement {
  const holder = document.createElement('div')
  paint(
    holder,
    html`<div id="permPop6" class="backdrop hidden">
  <section class="dialog" role="alertdialog" aria-modal="true" aria-labelledby="permTitle6" aria-describedby="permDetail6" tabindex="-1">
    <h2 id="permTitle6" class="dialog-title" dir="auto"></h2>
    <p id="permDetail6" dir="auto"></p>
    <div id="permButtons6">
      <div>
        <input id="permNote6" class="input" maxlength="500" autocomplete="off">
        <button type="button" id="permDenyNote6" class="button"></button>
      </div>
      <div>
        <button type="button" id="permOnce6" class="button primary"></button>
        <button type="button" id="permAlways6" class="button"></button>
        <button type="button" id="permNever6" class="button"></button>
      </div>
    </div>
  </section>
</div>`,
  )
  return holder.firstElementChild as HTMLElement
}
