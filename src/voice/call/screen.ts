/*
 * Draws the screen of a voice call and turns presses, typing and scrolling on it into actions of
 * the call. The shared call state is the source: draw builds all markup from it anew, and a
 * handler changes that state and repaints. Buttons carry a data-call name, which is looked up in
 * one table of actions. The screen is put up once by show, after the call has been opened, and
 * draw itself takes it down when the state is idle. Only the level of the sound goes past this
 * path, by a timer that scales one element.
 */
import { spokenText } from '#chats/messages/answer-text'
import { pinBottomSettled } from '#chats/messages/scrolling'
import { type VoiceSays, voiceSays } from '#voice/says'
import './call.late.css'
import type { Message } from '#core/records'
import { newestGeneration } from '#core/running'
import { repaint, shows } from '#core/shows'
import { openChat, state } from '#core/state'
import { type IconName, icon } from '#kit/icons'
import { raise } from '#kit/layers'
import { html, type Markup } from '#kit/markup'
import { byId, findId, onPress } from '#kit/page'
import { renew } from '#kit/renew'
import { madeFileHere } from '#relay/made-file'
import { resolveImageDisplay76 } from '#render/file-cards'
import { oneLine } from '#rules/text'
import { notMade, studioSays } from '#studio/says'
import { endCall43, openCall43, pauseCall43, resumeCall43 } from '#voice/call/call'
import {
  closeSettings43,
  openSettings43,
  raiseSheet,
  refreshOutputDevices43,
  settingsSheet,
  sheetPresses,
  wireSheet,
} from '#voice/call/call-settings'
import { camera, shareScreen43, toggleCamera43 } from '#voice/call/camera'
import { microphone } from '#voice/call/microphone'
import { callSound } from '#voice/call/player'
import { call, isActive } from '#voice/call/state'
import {
  canHear,
  canHearAgain,
  handleTurn43,
  hearAgain,
  interrupt43,
  letGo,
  muteListening,
  press,
  silenceReply,
  startListening43,
} from '#voice/call/talk'
import { latestReadyEpisode117, playEpisodeInCall117 } from '#voice/podcast/play-in-call'
import { prepareSpokenText105 } from '#voice/read-aloud/text'
import { openEarsForm } from '#voice/transcribe/server-form'

/**
 * Whether the share menu is open. It is kept here because the markup is built anew with each draw.
 */
let isSharing = false

/** Opens a call and its screen. To be called within a press. */
export function startCall(): Promise<boolean> {
  // This goes first and isn't awaited: show draws at once, and draw would take the screen down
  // again if the call were still idle.
  const isOpening = openCall43()
  show()
  return isOpening
}

/**
 * Takes down the layer that the screen lies in. It does nothing at first, so raiseScreen can call
 * it without asking.
 */
let lower = () => {}
let ticks: ReturnType<typeof setInterval> | undefined

function show(): void {
  // A second start finds the screen standing and leaves it, with its listeners and timer, as it
  // is.
  if (findId('voiceCall43')) return
  const screen = document.createElement('div')
  screen.id = 'voiceCall43'
  screen.className = 'call'
  screen.tabIndex = -1
  screen.setAttribute('role', 'dialog')
  screen.setAttribute('aria-modal', 'true')
  screen.setAttribute('aria-label', 'Voice call')
  document.body.append(screen)
  followsEnd = true
  lastBefore = openChat()?.messages.at(-1)
  wire(screen)
  draw()
  // callMarkup doesn't contain the wave, so it can only be added after the first draw has made the
  // span that holds it.
  const wave = document.createElement('i')
  wave.id = 'callWave'
  screen.querySelector('#voicePortrait62 [data-own]')!.append(wave)
  raiseScreen(screen)
  ticks = setInterval(showLevel, 100)
}

/** Back pauses the call. Pressed again, it ends it. */
function raiseScreen(screen: HTMLElement): void {
  lower()
  lower = raise(screen, {
    focus: screen,
    hidesPage: true,
    back() {
      // Read before share(false) clears it. The result tells whether Back found the menu open.
      const wasSharing = isSharing
      share(false)
      return wasSharing
    },
    close() {
      if (!isActive()) return endCall43()
      pauseCall43()
      // Browsers tell of each Back only once.
      raiseScreen(screen)
    },
  })
}

let lastBefore: Message | undefined

/** Whoever scrolls up reads there. To measure it with each change would lay out the page before the answer is asked for. */
let followsEnd = true
let scrolledTo = 0

/**
 * Decides whether the transcript keeps following its end. With 1000 pixels of content in a height
 * of 300, a top of 650 leaves 50, which is not under 40: it goes on following if the last top was
 * 600, but stops if it was 700, because that was a move upwards.
 */
function noteScrolling({ target }: Event): void {
  const { id, scrollTop, scrollHeight, clientHeight } = target as HTMLElement
  if (id !== 'voiceTranscript62') return
  followsEnd = scrollHeight - scrollTop - clientHeight < 40 || (followsEnd && scrollTop >= scrolledTo)
  scrolledTo = scrollTop
}

shows(draw)

/**
 * Brings the screen in line with the state, and does nothing while no screen stands. On idle it
 * clears up: timer, settings and layer first, then the element.
 */
function draw(): void {
  const screen = findId('voiceCall43')
  if (!screen) return
  if (call.state43 === 'idle') {
    clearInterval(ticks)
    closeSettings43()
    lower()
    screen.remove()
    // Whoever had scrolled up before the call looks for what was said in it.
    if (openChat()?.messages.at(-1) !== lastBefore) pinBottomSettled()
    return
  }
  screen.dataset.state = call.state43
  renew(screen, callMarkup())
  // The scrolling waits for the next frame, when the new words are in place. The number lies far
  // beyond the end, and the browser stops at the last line.
  if (followsEnd) requestAnimationFrame(() => findId('voiceTranscript62')?.scrollTo({ top: 1e6 }))
  raiseSheet()
  showCamera()
}

/** It waits for words that it can't hear. */
const isDeaf = () => call.state43 === 'connected' && microphone.micFailed72

const isConnected = () => ['connected', 'listening', 'speaking'].includes(call.state43)

function callMarkup(): Markup {
  // Nothing may have been said yet.
  const says = voiceSays(openChat() ?? { tongue: call.language })
  const { state43, line, heard, imagineMode62 } = call
  const episode = latestReadyEpisode117()
  // With push to talk, nothing else would tell what to do.
  const { micFailed72 } = microphone
  // Deaf is asked first, since it is a case of connected. So 'speaking' gives 'connected',
  // 'connected' with a failed microphone gives 'deaf', and 'paused' stays 'paused'.
  const mark = isDeaf() ? 'deaf' : isConnected() ? 'connected' : state43
  // The hint to hold the button replaces only the plain line 'Connected'; any other line is worth
  // more. The comparison is by exact text, so both places must change together.
  const isWaiting = call.activation43 === 'push' && line === 'Connected' && canHear()
  // The id is also the data-call name, so a new tab needs an entry of the same name in presses.
  // The same holds for control.
  const tab = (id: string, name: string, isOn: boolean) =>
    html`<button type="button" role="tab" id="${id}" aria-selected="${String(isOn)}" data-call="${id}">${name}</button>`
  return html`
    <header class="call-top">
      <div class="segments" role="tablist" aria-label="Call mode">
        ${tab('voiceTabAsk62', 'Ask', !imagineMode62)}${tab('voiceTabImagine62', 'Imagine', imagineMode62)}
      </div>
      <button type="button" id="voiceClose43" class="icon-button" data-call="end" title="Close" aria-label="Close voice call">${icon('close')}</button>
    </header>
    <div class="call-stage">
      <button type="button" id="voicePortrait62" class="${state43}" data-call="portrait" title="${state43 === 'speaking' ? 'Interrupt' : ''}" aria-label="${state43 === 'speaking' ? 'Interrupt the reply' : 'Vexora'}">
        <span data-own></span><img id="voiceMark62" src="/assets/favicon.svg" width="56" height="56" alt="" />
      </button>
      <video id="voiceCamPreview43" class="${camera.stream ? '' : 'hidden'}" data-own muted playsinline aria-label="Your camera preview"></video>
    </div>
    <p id="voiceStatus43" class="${mark}" role="status"><span id="voiceStatusText43">${isWaiting ? says('call.hold') : says.retell('line', line)}</span></p>
    <div id="voiceTranscript62" tabindex="0" role="log" aria-label="What was said"><ul id="voiceTranscriptList62">${transcript()}</ul><p id="voiceHeard43" dir="auto">${heard}</p></div>
    <div class="call-next">${next(says)}</div>
    <div class="call-controls">
      ${control('voiceCamBtn43', 'Camera', camera.stream ? 'camera' : 'camera-off', Boolean(camera.stream), cameraHint(), cameraMark())}
      ${control('voiceSpeakerBtn43', 'Speaker', call.speakerOn43 ? 'speak' : 'speak-off', call.speakerOn43)}
      ${control('voiceMicBtn43', 'Microphone', call.micOn43 && !micFailed72 ? 'mic' : 'mic-off', call.micOn43 && !micFailed72)}
      ${control('voiceSettingsBtn43', 'Voice settings', 'settings')}
      ${episode && control('voiceEpisodeBtn43', `Play episode: ${episode.title || 'Untitled'}`, call.episodePlaying117 ? 'stop' : 'play')}
      <button type="button" id="voiceHangup43" class="call-control" data-call="end" title="End call" aria-label="End call">${icon('hang-up')}</button>
    </div>
    <form id="callBox" class="call-box">
      <button type="button" id="voiceShareBtn43" class="icon-button" data-call="share" title="Share options" aria-label="Share options" aria-haspopup="menu" aria-expanded="${String(isSharing)}">${icon('add')}</button>
      ${
        isSharing &&
        html`<div id="voiceShare43" class="menu" role="menu"><button type="button" id="voiceCamItem43" role="menuitem" data-call="voiceCamBtn43">${icon('camera')} Camera</button><button type="button" id="voiceScreenItem43" role="menuitem" data-call="screen">${icon('share')} Share Screen</button></div>`
      }
      <input type="text" id="voiceCallInput43" placeholder="Ask anything" aria-label="Ask anything" autocomplete="off" enterkeyhint="send" dir="auto" />
      <button type="submit" id="voiceSend62" class="icon-button" aria-label="Send">${icon('send')}</button>
    </form>
    ${settingsSheet()}`
}

/** What the user may do next, where that isn't simply to speak. */
function next(says: VoiceSays): Markup | false {
  // The order decides what is offered: a paused call is resumed before anything else, then comes a
  // missing way to hear, then a failed microphone.
  if (call.state43 === 'paused') {
    return html`<div id="voicePaused43">${icon('pause')} ${says('call.paused')} <button type="button" id="voiceResume43" class="button primary" data-call="resume">${says('call.resume')}</button></div>`
  }
  if (!canHear()) {
    return html`<button type="button" class="button primary" data-call="connect">${says('call.connect')}</button>`
  }
  if (isDeaf()) {
    return html`<button type="button" class="chip" data-call="ahead">${icon('retry')} ${says('call.again')}</button>`
  }
  const hint = 'Go ahead starts listening — while Vexora is speaking, it stops the reply so you can speak.'
  const { state43, micOn43, episodePlaying117 } = call
  // With the microphone off, or while an episode plays, there is nothing to begin.
  const canGoAhead = state43 === 'speaking' || (state43 === 'connected' && micOn43 && !episodePlaying117)
  // While it listens there is nothing to offer, as the user need only speak.
  return (
    ['connected', 'speaking'].includes(state43) &&
    html`${canHearAgain() && html`<button type="button" class="chip" data-call="again" title="Tries again to write down what you said">${icon('retry')} ${says('call.again')}</button>`}
      ${canGoAhead && html`<button type="button" id="voiceGoAhead62" class="chip" data-call="ahead" title="${hint}">${icon('mic')} ${says('call.goAhead')}</button>`}`
  )
}

const cameraHint = () => (camera.stream ? 'Camera on — tap to turn it off' : 'Camera off — tap to turn it on')

/**
 * A camera that is just starting can't be pressed again, and this goes before an earlier denial.
 */
const cameraMark = () => (camera.isStarting ? html`disabled aria-busy="true"` : camera.isDenied && html`data-denied`)

function control(
  id: string,
  label: string,
  sign: IconName,
  isOn?: boolean,
  hint: string = label,
  marks: Markup | false = false,
): Markup {
  // Without isOn the button is no switch and gets no aria-pressed. False is something else: a
  // switch that is off.
  const pressed = isOn === undefined ? null : html`aria-pressed="${String(isOn)}"`
  return html`<button type="button" id="${id}" class="call-control" data-call="${id}" title="${hint}" aria-label="${label}" ${pressed} ${marks}>${icon(sign)}</button>`
}

/** The last turns, with the answer that is being written. The chat has all of it. */
function transcript(): Markup[] {
  const chat = openChat()
  const generation = newestGeneration(chat?.id ?? null)
  const messages = chat?.messages.slice(-8) ?? []
  // Once the answer stands among these messages, its partial text must not be added too, or it
  // would be shown twice.
  const isWritten = generation?.answer && messages.includes(generation.answer)
  const rows = messages.map((message) => ({
    role: message.role,
    content: spokenText(message),
    picture: pictureIn(message),
  }))
  if (generation?.partial && !isWritten) rows.push({ role: 'assistant', content: generation.partial, picture: null })
  return rows
    .filter(({ content }) => content)
    .map(({ role, content, picture }) => {
      const name = role === 'user' ? null : html`<b>Vexo</b> `
      // An answer is shown as it is prepared for speaking, the user's words as they are.
      return html`<li class="${role}" dir="auto">${name}${oneLine(role === 'user' ? content : prepareSpokenText105(content, { isRead: true }).spoken)}${picture}</li>`
    })
}

/** By their sources, where the page can show them from; empty while that is looked for. */
const pictures = new Map<string, string>()

/** What was made is seen at once, not only after hanging up. */
function pictureIn(message: Message): Markup | null {
  // A run that is still in the list goes before a video, and a video before a picture. Messages of
  // the user show none.
  const { role, making, videoUrl, imageUrl, imageSourceUrl, localImage40, madePicture } = message
  if (role !== 'assistant') return null
  const run = making && state.genRuns136.list.find(({ id }) => id === making)
  if (run) {
    const [row] = run.rows
    const says = studioSays(openChat(), message)
    return html`<span class="call-picture">${row!.status === 'running' ? says(`making.${run.kind}`) : notMade(says, row!)}</span>`
  }
  if (videoUrl) {
    return html`<video class="call-picture" controls playsinline preload="metadata" src="${madeFileHere(videoUrl)}"></video>`
  }
  // With || an empty source also gives way to the next one.
  const source = localImage40?.blobUrl || madePicture?.dataUrl || imageSourceUrl || imageUrl
  if (!source) return null
  // Blob and data addresses can be shown as they are. For others, undefined means never asked and
  // starts the search; an empty string means asked already, and shows nothing.
  const address = /^(?:blob|data):/.test(source) ? source : pictures.get(source)
  if (address === undefined) void findPicture(source)
  return address ? html`<img class="call-picture" src="${address}" alt="" />` : null
}

async function findPicture(source: string): Promise<void> {
  // Set before the wait, so that draws in the meantime don't start the same search again. A source
  // that can't be resolved stays empty and isn't asked for again.
  pictures.set(source, '')
  pictures.set(source, (await resolveImageDisplay76(source)) ?? '')
  repaint()
}

/** What each control does. */
const presses: Record<string, () => unknown> = {
  end: endCall43,
  resume: resumeCall43,
  voiceTabAsk62: () => setTab62('ask'),
  voiceTabImagine62: () => setTab62('imagine'),
  portrait: () => interrupt43(),
  ahead: goAhead62,
  again: hearAgain,
  // The call ends before the form opens, so the two don't lie over each other.
  connect() {
    endCall43()
    openEarsForm()
  },
  voiceCamBtn43: toggleCamera43,
  voiceSpeakerBtn43: toggleSpeaker,
  voiceMicBtn43: pressMicrophone,
  voiceSettingsBtn43: openSettings43,
  voiceEpisodeBtn43: playEpisodeInCall117,
  screen: shareScreen43,
  outputs: refreshOutputDevices43,
  done: closeSettings43,
  share: () => share(true),
}

function share(isOpen: boolean): void {
  isSharing = isOpen
  repaint()
}

/**
 * Listens on the screen element itself, which stays for the whole call, so buttons that are drawn
 * anew need no wiring.
 */
function wire(screen: HTMLElement): void {
  onPress(screen, {
    'data-call': (name, element, { target }) => {
      // The sheet lies in the backdrop that closes it.
      if (element.matches('.backdrop') && target !== element) return
      // Any press shuts the share menu. This must come before the action, because 'share' sets it
      // open again.
      isSharing = false
      // A name without an entry does nothing. Nothing is awaited: the repaint shows what changed
      // at once, and an action that goes on later has to repaint by itself.
      void presses[name]?.()
      repaint()
    },
    ...sheetPresses,
  })
  wireSheet(screen)
  // Scroll events of an inner element don't bubble, so the transcript's are only caught on their
  // way down.
  screen.addEventListener('scroll', noteScrolling, { capture: true, passive: true })
  screen.addEventListener('submit', (event) => {
    event.preventDefault()
    const box = byId<HTMLInputElement>('voiceCallInput43')
    const text = box.value.trim()
    if (!text) return
    box.value = ''
    // Typing into a paused call takes it up again before the text is handled as a turn.
    resumeCall43()
    void handleTurn43(text)
  })
  screen.addEventListener('pointerdown', ({ target }) => {
    if (isToHold(target)) press()
  })
  screen.addEventListener('keydown', ({ target, key, repeat }) => {
    // A held key sends keydown again and again; only the first one counts as a press.
    if (key === ' ' && !repeat && isToHold(target)) press()
  })
  // Whatever ends a hold is taken from the whole screen, so a finger that slid off the button
  // still lets go. letGo is therefore also called when nothing is held, as with each key released
  // while typing.
  for (const end of ['pointerup', 'pointercancel', 'pointerleave', 'keyup']) screen.addEventListener(end, letGo)
}

const isToHold = (target: EventTarget | null) =>
  call.activation43 === 'push' && (target as Element).closest('#voiceMicBtn43') !== null

/**
 * With push to talk the pointer and key listeners do the work, and a click must not switch
 * anything. Otherwise a press during a reply interrupts it, and one on a failed microphone tries
 * again; only then does it turn the microphone on or off.
 */
function pressMicrophone(): unknown {
  if (call.activation43 === 'push') return
  if (call.state43 === 'speaking') return interrupt43()
  if (call.micOn43 && microphone.micFailed72) return startListening43()
  call.micOn43 = !call.micOn43
  if (call.micOn43) return startListening43()
  muteListening()
}

function toggleSpeaker(): void {
  call.speakerOn43 = !call.speakerOn43
  // The player is shared by the whole call, so this also holds for what it plays later.
  callSound().player.muted = !call.speakerOn43
  if (!call.speakerOn43) silenceReply()
}

export function setTab62(mode: string): void {
  call.imagineMode62 = mode === 'imagine'
}

export function goAhead62(): unknown {
  return call.state43 === 'speaking' ? interrupt43() : startListening43()
}

function showCamera(): void {
  const preview = byId<HTMLVideoElement>('voiceCamPreview43')
  // The stream is a property that markup can't set. Setting the same one again would load the
  // video anew, and draw comes by often.
  if (preview.srcObject === camera.stream) return
  preview.srcObject = camera.stream
  // The browser may refuse to play, or a change of stream may break it off; the call goes on
  // without the preview.
  if (camera.stream) void preview.play().catch(() => undefined)
}

/** The portrait moves with whoever speaks. Nothing is laid out anew for it. */
function showLevel(): void {
  const level =
    call.state43 === 'speaking' ? callSound().level() : call.state43 === 'listening' ? microphone.meter.level : 0
  // At rest the scale is 1. A level of 0.1 gives 1.3, and 0.2 would give 1.6 but is held at 1.5.
  findId('callWave')?.style.setProperty('scale', String(1 + Math.min(0.5, level * 3)))
}
