/*
 * Draws the help screen and does what its buttons ask. The handlers write their findings into one
 * object of the module, and `draw` reads them from there. A check asks the relay first and the
 * site only if the relay fails, and it repaints by itself before and after. The feedback handlers
 * only set the message and ask for no repaint of their own.
 */
import { guard } from '#core/guard'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { copyText } from '#kit/clipboard'
import { html, type Markup } from '#kit/markup'
import { byId } from '#kit/page'
import { deadline } from '#relay/deadline'
import { APP_ORIGIN } from '#relay/deployment'
import { relayFetch76, relayHeaders65 } from '#relay/request'
import { appNames } from '#rules/app-names'
import { recordOf } from '#rules/record'
import { drawUsage, usageChanges, usagePresses } from '#settings/usage'

/**
 * In milliseconds. The relay's 15 seconds are also written out in the text that `findService`
 * returns, so the two have to change together.
 */
const patience = { relay: 15_000, site: 5000 }

/** What can't be done yet is no help. */
const guide: { title: string; text: string; isThere?(): boolean }[] = [
  {
    title: 'Chat',
    text: 'Write a message and press Enter, or the arrow. You can send the next one while an answer is still being written. Without a connection a message waits, and goes out when you are back.',
  },
  {
    title: 'Files and pictures',
    text: 'Add them with the plus beside the message box: up to 25 MB for most files and pictures, up to 100 MB for video clips.',
    // Asked at each draw and not once at loading, so the entry can appear as soon as the function
    // has been offered.
    isThere: () => Boolean(late.handleFiles),
  },
  {
    title: 'Voice',
    text: 'Tap the microphone and speak: your words are written into the message box.',
  },
  {
    title: 'Projects and memory',
    text: 'A project keeps chats together that belong together. Vexora remembers what you tell of yourself, on this device. Ask “What do you know about me?” to see it, and say “Forget that …” to take something back.',
  },
  {
    title: appNames.services,
    text: `Each service in Settings → ${appNames.services} says what it takes: a sign-in on its own page, where Vexora never sees your password, or a key that you make there.`,
    isThere: () => Boolean(late.openConnDetail64),
  },
]

/**
 * Kept outside `draw`, so that a redraw, or opening the screen again, still shows the last result.
 */
const shown = { status: 'Not checked', lastChecked: '', message: '' }

export function draw(): Markup {
  const entries = guide.filter(({ isThere }) => isThere?.() ?? true)
  return html`
    <section class="setting-group">
      <h2>Quick help</h2>
      <div class="rows">${entries.map(({ title, text }) => html`<div class="row"><span class="row-text">${title} <small>${text}</small></span></div>`)}</div>
    </section>
    <section class="setting-group">
      <h2>Service status</h2>
      <div class="rows"><div class="row">
        <span class="row-text"><span id="helpStatus76" role="status">${shown.status}</span> <small id="helpLastChecked76">${shown.lastChecked}</small></span>
        <button type="button" id="helpStatusCheck76" class="button" data-press="check">Check</button>
      </div></div>
    </section>
    ${drawUsage()}
    <section class="setting-group">
      <h2>Feedback</h2>
      <label class="field">
        <small>Write feedback below — copy it to share wherever you choose, or tap Send feedback.</small>
        <textarea id="helpFeedback76" class="input" rows="5" placeholder="What should we improve?" dir="auto"></textarea>
      </label>
      <div class="setting-buttons help-buttons">
        <button type="button" id="helpFeedbackCopy76" class="button" data-press="copyFeedback">Copy feedback</button>
        <button type="button" id="helpFeedbackSend76" class="button" data-press="sendFeedback">Send feedback</button>
      </div>
      <p id="helpFeedbackMsg76" class="setting-note" role="status">${shown.message}</p>
    </section>`
}

/** Nobody waits for it: what the check finds shows when it has come. */
export const opened: () => Promise<void> = checkService

export const presses = {
  ...usagePresses,
  check: checkService,
  copyFeedback,
  /** There is nowhere to send it, and nothing may look as if it had gone. */
  sendFeedback() {
    shown.message = 'No feedback destination is set yet — copy it to share wherever you choose.'
  },
}

export const changes = usageChanges

/**
 * Paints twice: first so that "Checking…" is seen during the wait, then with the result. The time
 * is taken after the search has ended, so a check begun at 14:04:50 that takes 15 seconds says
 * 14:05.
 */
async function checkService(): Promise<void> {
  shown.status = 'Checking…'
  repaint()
  shown.status = await guard('Checking the service', findService, 'Vexora service is unavailable right now.')
  shown.lastChecked = `Last checked ${new Date().toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' })}`
  repaint()
}

/** A relay that is silent and a site that is down are two things: without the relay, what is on the device still works. */
async function findService(): Promise<string> {
  // The limit covers the reading of the body as well as the request, because `met` is called only
  // after both.
  const limit = deadline(patience.relay)
  // Only a successful status with a body whose `ok` is exactly true counts as up. A network error,
  // an abort and a body that is not JSON all end as false, so nothing is thrown from here.
  const isUp = await relayFetch76('/health', { headers: relayHeaders65(), signal: limit.signal })
    .then(async (answer) => answer.ok && recordOf(await answer.json()).ok === true)
    .catch(() => false)
  limit.met()
  if (isUp) return 'Vexora service is responding.'
  // A page that was not loaded over http or https, as from a file, has no site of its own at "/",
  // so the deployed address is asked.
  const site = location.protocol.startsWith('http') ? '/' : APP_ORIGIN
  // With `no-cors` another origin's answer can't be read, but the request still resolves, and that
  // is all that is needed. `no-store` keeps the browser's cache from answering for a site that is
  // down. With both limits used up, a check takes about 20 seconds.
  const request = { mode: 'no-cors', cache: 'no-store', signal: AbortSignal.timeout(patience.site) } as const
  // An error status also resolves, and so counts as there. Only a failed or timed-out request
  // rejects.
  const isThere = await fetch(site, request).then(
    () => true,
    () => false,
  )
  if (!isThere) return 'Vexora service is unavailable right now.'
  // A relay that stays silent gives "did not answer in 15 seconds". One that answers `{ ok: false
  // }` at once gives the same sentence without the time.
  return `The relay did not answer${limit.timedOut() ? ' in 15 seconds' : ''} — chat and online features are down for now. Your chats and settings on this device still work.`
}

async function copyFeedback(): Promise<void> {
  // The text is read from the page, since `draw` neither keeps it nor fills it in.
  const field = byId<HTMLTextAreaElement>('helpFeedback76')
  const text = field.value.trim()
  // Spaces alone count as empty, and what is copied has no blanks at its ends.
  if (!text) shown.message = 'Write feedback first.'
  else if (await copyText(text)) shown.message = 'Copied. You can paste it wherever you choose.'
  else {
    // When copying fails, the text is left selected, so that the user can copy it by hand.
    field.focus()
    field.select()
    shown.message = 'Select and copy the feedback above.'
  }
}
