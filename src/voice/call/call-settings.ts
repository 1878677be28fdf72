/*
 * Draws the voice settings of a call and applies what is chosen there. The markup is built from
 * `sheet`, which lives as long as the module, and from the shared `call`; the setters change these
 * and ask for a repaint. Each chip carries its choice in a data attribute, and `sheetPresses`
 * leads from that attribute to the setter. `raiseSheet` has to run after the opened sheet is
 * drawn, and closing undoes what it did.
 */
import { repaint } from '#core/shows'
import { icon } from '#kit/icons'
import { raise } from '#kit/layers'
import { html, type Markup } from '#kit/markup'
import { byId, findId } from '#kit/page'
import { callSound } from '#voice/call/player'
import { call, notify43, styles } from '#voice/call/state'
import { startListening43, stopListening43 } from '#voice/call/talk'
import { VOICE_LIBRARY76 } from '#voice/voices'

const usual = 'Speaker (default)'

/**
 * Also a marker: while `sheet.lower` is this very function, the sheet has not been raised.
 */
const nothing = () => {}

const sheet = {
  isOpen: false,
  lower: nothing,
  /** Those that can be chosen, once they were asked for. */
  outputs: [] as { id: string; name: string }[],
  /** The one that plays. */
  output: usual,
}

export function openSettings43(): void {
  sheet.isOpen = true
  // The list starts empty at each opening, so speakers plugged in since are found when it is asked
  // for again. The chosen `output` stays.
  sheet.outputs = []
  repaint()
}

/** Once it is drawn, it has the keys. */
export function raiseSheet(): void {
  const element = findId('voiceSheet43')
  // Can be called after every drawing: without the element there is nothing to raise, and a second
  // raise would overwrite the function that undoes the first.
  if (element && sheet.lower === nothing) sheet.lower = raise(element, { close: closeSettings43 })
}

export function closeSettings43(): void {
  sheet.isOpen = false
  sheet.lower()
  // Lets the next opening raise its sheet again, and a second closing has nothing left to lower.
  sheet.lower = nothing
  repaint()
}

/** Which of several choices holds. */
function choices<Id extends string>(press: string, all: readonly (readonly [Id, string])[], chosen: Id): Markup[] {
  return all.map(
    ([id, name]) =>
      html`<button type="button" class="chip" data-${press}="${id}" aria-pressed="${String(id === chosen)}">${name}</button>`,
  )
}

/**
 * Rounds to one decimal and drops a zero: 1.25 reads `1.3x`, and 1 reads `1x`.
 */
const speedLabel = (speed: number) => `${Math.round(speed * 10) / 10}x`

export function settingsSheet(): Markup {
  if (!sheet.isOpen) return html``
  const { voiceId43, personality43, activation43, speed43 } = call
  const voices = VOICE_LIBRARY76.map(({ id, name }) => [id, name] as const)
  const ways = Object.entries(styles).map(([id, { name }]) => [id, name] as const)
  const moments = [
    ['default', 'Default'],
    ['push', 'Push to Talk'],
  ] as const
  return html`
    <div id="voiceSheetBackdrop43" class="backdrop" data-call="done">
      <div id="voiceSheet43" class="sheet" role="dialog" aria-modal="true" aria-labelledby="voiceSheetTitle43" tabindex="-1">
        <div class="sheet-head" id="callSheetHead"><h2 id="voiceSheetTitle43">Voice Settings</h2><button type="button" id="voiceSheetDone43" class="button quiet" data-call="done">Done</button></div>
        <div class="sheet-body call-settings">
          <section><h3>Voice</h3><div id="voiceList43" class="chips" role="group" aria-label="Choose a voice">${choices('voice-id', voices, voiceId43)}</div></section>
          <section><h3>Personality</h3><div id="voicePersonality43" class="chips" role="group" aria-label="Personality">${choices('voice-personality', ways, personality43)}</div></section>
          <section><h3>Voice Activation</h3><div class="chips" role="group" aria-label="Voice Activation">${choices('voice-activation', moments, activation43)}</div></section>
          <section><h3><label for="voiceSpeed43">Voice Speed</label> <span id="voiceSpeedLabel43">${speedLabel(speed43)}</span></h3><input type="range" id="voiceSpeed43" class="slider" min="0.5" max="2" step="0.1" value="${speed43}" /><p aria-hidden="true"><span>${speedLabel(slowest)}</span><span>${speedLabel(fastest)}</span></p></section>
          <section><h3>Output Device</h3><div id="voiceOutList43" class="chips" role="group" aria-label="Choose an output device">${outputs()}</div></section>
        </div>
      </div>
    </div>`
}

function outputs(): Markup {
  const { output, outputs } = sheet
  // Until the speakers are asked for, a single chip shows the current one; pressing it is what
  // asks.
  if (outputs.length === 0) {
    return html`<button type="button" id="voiceOutBtn43" class="chip" data-call="outputs"><span id="voiceOutDevice43">${output}</span> ${icon('forward')}</button>`
  }
  // `sheet` remembers the name of the output, not its id, so the pressed chip is found by name.
  return html`${outputs.map(
    ({ id, name }) =>
      html`<button type="button" class="chip" data-output="${id}" aria-pressed="${String(name === output)}">${name}</button>`,
  )}`
}

export async function refreshOutputDevices43(): Promise<void> {
  // `mediaDevices` is missing on pages without a secure connection. That, a missing method and a
  // refusal all end as an empty list.
  const devices = (await navigator.mediaDevices?.enumerateDevices?.().catch(() => [])) ?? []
  const found = devices.filter(({ kind }) => kind === 'audiooutput')
  // Browsers may withhold labels until a microphone is allowed, so the third speaker without one
  // is called `Speaker 3`.
  sheet.outputs = found.map(({ deviceId, label }, place) => ({ id: deviceId, name: label || `Speaker ${place + 1}` }))
  if (found.length === 0) notify43('This browser doesn’t tell of other speakers — choose one in the system’s settings.')
  repaint()
}

async function playBy(id: string): Promise<void> {
  const context = callSound().context as AudioContext & { setSinkId?(id: string): Promise<void> }
  // Looked up before the wait, because opening the sheet anew meanwhile empties the list.
  const name = sheet.outputs.find((one) => one.id === id)?.name ?? usual
  if (!context.setSinkId) {
    return notify43('Output switching is not available here — the call stays on the default speaker.')
  }
  try {
    await context.setSinkId(id === 'default' ? '' : id)
    // Only after the switch has worked, so a failure leaves the former name showing. Emptying the
    // list folds it back into one chip.
    Object.assign(sheet, { output: name, outputs: [] })
    repaint()
  } catch {
    notify43('That output could not be switched to — the call stays on the current speaker.')
  }
}

export function setVoice43(id: string): void {
  if (VOICE_LIBRARY76.some((voice) => voice.id === id)) call.voiceId43 = id
  repaint()
}

export function setPersonality43(id: string): void {
  // The check is what makes the cast hold: an unknown id changes nothing.
  if (Object.hasOwn(styles, id)) call.personality43 = id as keyof typeof styles
  repaint()
}

export function setActivation43(mode: string): void {
  if (mode !== 'default' && mode !== 'push') return
  call.activation43 = mode
  repaint()
  // Push to talk ends listening at once. The default way begins it again only in a connected call,
  // so one that is paused or still connecting is left as it is.
  if (mode === 'push') stopListening43()
  else if (call.state43 === 'connected') void startListening43()
}

/**
 * The slider in `settingsSheet` has the same limits written out as `min` and `max`, so both places
 * have to change together.
 */
const [slowest, fastest] = [0.5, 2]

/** Also while it speaks. */
export function setSpeed43(speed: number | string): void {
  const wanted = Number(speed)
  // Text that is no number, empty text and 0 are ignored. Other values are brought into range: 5
  // becomes 2, and 0.1 becomes 0.5.
  if (!wanted) return
  call.speed43 = Math.min(fastest, Math.max(slowest, wanted))
  callSound().player.playbackRate = call.speed43
  repaint()
}

export const sheetPresses: Record<string, (value: string) => void> = {
  'data-voice-id': setVoice43,
  'data-voice-personality': setPersonality43,
  'data-voice-activation': setActivation43,
  'data-output': (id) => void playBy(id),
}

/**
 * In pixels. A pull of exactly 60 still springs back.
 */
const farEnough = 60

/** The speed follows the slider, and the sheet the finger that draws it down. */
export function wireSheet(screen: HTMLElement): void {
  // The sheet is in the page only while it is open, so the listeners sit on the screen around it.
  screen.addEventListener('input', ({ target }) => {
    if ((target as Element).id === 'voiceSpeed43') setSpeed43((target as HTMLInputElement).value)
  })
  let from: number | null = null
  // When the last finger lifts, `touches` is empty, and its final place is found in
  // `changedTouches`.
  const moved = ({ touches, changedTouches }: TouchEvent) => (touches[0] ?? changedTouches[0])!.clientY - (from ?? 0)
  // Only a pull downwards moves the sheet; zero or upwards clears the shift.
  const move = (by: number) => byId('voiceSheet43').style.setProperty('translate', by > 0 ? `0 ${by}px` : '')
  screen.addEventListener(
    'touchstart',
    (event) => {
      // Only a touch that begins on the head draws the sheet. Elsewhere `from` is null, so
      // scrolling the body can't close it.
      from = (event.target as Element).closest('#callSheetHead') ? event.touches[0]!.clientY : null
    },
    { passive: true },
  )
  screen.addEventListener('touchmove', (event) => from !== null && move(moved(event)), { passive: true })
  screen.addEventListener('touchend', (event) => {
    if (from === null) return
    const isFar = moved(event) > farEnough
    from = null
    move(0)
    if (isFar) closeSettings43()
  })
}
