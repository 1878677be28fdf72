/*
 * Draws the sheet that tells about a single model, laid over the list it was opened from. Opening
 * stores the id in a variable of the module, draws at once from the model tables and then shows
 * the sheet; an announcement's preview is fetched afterwards and leads to a second drawing. Each
 * drawing builds the whole body anew from the stored id and preview, so both have to be set before
 * it runs. A press on the watch button changes the setting and draws again in the same way.
 */
import { vaultModelGet87, vaultRefOfModel87 } from '#assistant/own-models/own-models'
import './model-picker.late.css'
import { legName } from '#assistant/chat-model'
import { knownModels, whyMissing } from '#assistant/known-models'
import { costOf, strengthOf } from '#assistant/model-list'
import { providerOf } from '#assistant/provider-settings'
import { stackedSheet } from '#assistant/stacked-sheet'
import { notifyModelWatched190, setNotifyModel190 } from '#assistant/watched-models'
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { onPress } from '#kit/page'
import { renew } from '#kit/renew'
import { fullModel76 } from '#models/catalogue'
import {
  type ModelMeta,
  modelCapacity156,
  modelCtxLabel156,
  modelMeta156,
  modelRetention156,
} from '#models/model-facts'
import { customDisplayName85 } from '#models/own-endpoint-settings'
import type { Preview } from '#relay/preview'
import { fetchPreview159 } from '#relay/preview'
import { previewCardHtml159 } from '#render/file-cards'
import { OWN_SERVER, PROVIDER } from '#rules/wire/models-by-service'

const sheet = stackedSheet('modelDrawerModal156')
/**
 * Keeps its value after the sheet is closed. A late preview is compared with it, and the watch
 * button takes its model from it.
 */
let shown = ''
/**
 * Belongs to the model in `shown`, and is null until its page has been fetched.
 */
let preview: Preview | null = null

/** What is known of a model, in plain words. It lies over the list that led here. */
export function openModelDrawer156(id: string): void {
  shown = id
  // Without this, the first drawing of a model with an announcement would show the card of the
  // model opened before.
  preview = null
  fill()
  sheet.open('About this model')
  const { announcement } = modelMeta156(id)
  if (!announcement) return
  void fetchPreview159(announcement.url).then((found) => {
    // The user may have opened another model meanwhile: if A's preview arrives while B is shown,
    // it is dropped. A preview without an address is dropped too, and the plain link stays.
    if (shown !== id || !found?.url) return
    preview = found
    fill()
  })
}

function fill(): void {
  renew(sheet.body, about(shown))
}

function about(id: string): Markup {
  const meta = modelMeta156(id)
  const { leg, sizeLabel, params, ctx, memoryLabel, supportsImages, supportsTools, openWeights } = meta
  // The name of the leg is asked for only where there is one and it isn't the vault's, and it is
  // used only when `providerOf` gives nothing.
  const isListed = leg !== null && leg !== 'vault87'
  // "Large" and "120B" become "Large · 120B parameters". Without a number of parameters, the size
  // label is left out as well.
  const size = params ? `${sizeLabel} · ${params} parameters` : ''
  // Empty texts and false are taken out before the joining, or separators would stand with nothing
  // between them.
  const facts = [providerOf(id) || (isListed && legName(leg)), size, modelCtxLabel156(ctx)].filter(Boolean)
  const chips = [strengthOf(id), supportsImages && 'Reads images', supportsTools && 'Makes files'].filter(Boolean)
  // It is set into "It is …" below, so it has to be a phrase and not a sentence. An empty one
  // leaves the note out.
  const missing = whyMissing(id)
  return html`<div class="model-facts">
    <h3 class="model-title" dir="auto">${id === 'custom' ? customDisplayName85() : fullModel76(id)}</h3>
    ${facts.length > 0 && html`<p>${facts.join(' · ')}</p>`}
    ${memoryLabel && html`<p>${memoryLabel}.</p>`}
    ${chips.length > 0 && html`<p class="chips">${chips.map((chip) => html`<span class="tag">${chip}</span>`)}</p>`}
    ${missing && html`<p class="model-note warning">It is ${missing}. While it is chosen, another model answers in its place.</p>`}
    ${capacity(id)}
    <p>${costSentence(id)}</p>
    ${keeps(id, leg)}
    ${openWeights === 'open' && html`<p>Open weights.</p>`}${openWeights === 'closed' && html`<p>Weights are not public.</p>`}
    ${!params && !ctx && whatIsSaved(id, leg)}
    ${news(meta)}
    ${explained(meta)}
    ${published(id)}
  </div>`
}

/**
 * Compares with the exact word that `costOf` returns; if that word changes there, it has to change
 * here. "Billed to your key" becomes "Billed to your key. Vexora itself adds nothing."
 */
function costSentence(id: string): string {
  const cost = costOf(id)
  return cost === 'Free' ? 'It costs nothing.' : `${cost}. Vexora itself adds nothing.`
}

/**
 * Only "soon" and "adding" give a text, and only "adding" has the watch button. Its label is read
 * from the stored setting at each drawing, so a press shows after the next `fill`.
 */
function capacity(id: string): Markup | false {
  const wait = modelCapacity156(id)
  if (wait === 'soon') return html`<p>Coming soon — this model is not ready to pick yet.</p>`
  return (
    wait === 'adding' &&
    html`<p>Adding capacity — this model is busy right now, so it cannot be picked until more capacity is ready.</p>
      <button type="button" class="button" data-watch>${notifyModelWatched190(id) ? 'You’ll be told when it’s back — tap to stop' : 'Tell me when it’s back'}</button>`
  )
}

/**
 * The two routes that lead through the user's own server are answered first, each with a sentence
 * of its own. The saving promise is looked up only for the other legs.
 */
function keeps(id: string, leg: string | null): Markup | false {
  if (leg === PROVIDER) return html`<p>Your words go to ${providerOf(id)}, with the key that your server keeps.</p>`
  if (leg === OWN_SERVER)
    return html`<p>Your words go to ${knownModels().address || 'your own server'}, and to nobody else while it answers.</p>`
  const promise = modelRetention156(leg)
  return (
    (promise === 'zero' || promise === 'may-log') &&
    html`<p>${promise === 'zero' ? 'Nothing is saved.' : 'Provider may log.'}</p>`
  )
}

/** Of a model that no table tells of, what the user has entered. */
function whatIsSaved(id: string, leg: string | null): Markup | false {
  // For these two, `keeps` has already said where the words go.
  if (leg === OWN_SERVER || leg === PROVIDER) return false
  const none = 'No description saved for this model yet.'
  if (id === 'custom') {
    const endpoint = state.customEndpoint85.trim()
    // The host keeps a port and loses the path. Text that isn't a whole address yet is shown as it
    // was typed, and an empty one gives no line.
    const host = URL.canParse(endpoint) ? new URL(endpoint).host : endpoint
    const name = state.customModelName85.trim()
    return html`${host && html`<p>Endpoint: ${host}</p>`}${name && html`<p>Model: ${name}</p>`}<p>${none}</p>
      <p>${state.customKeySaved85 ? 'Your key for it is saved in the vault.' : 'No key saved for it yet.'}</p>`
  }
  // The id holds a reference into the vault. If nothing is found under it, only the sentence about
  // the missing description is left.
  const model = leg === 'vault87' ? vaultModelGet87(vaultRefOfModel87(id)) : null
  return html`${model?.modelId && html`<p>Model: ${model.modelId}</p>`}${model?.serviceName && html`<p>From your vault — ${model.serviceName}.</p>`}<p>${none}</p>`
}

/**
 * The link stands in until the preview has come, and stays if none comes. A null `preview` passes
 * through `&&` and makes `??` take the link.
 */
function news({ announcement }: ModelMeta): Markup | null {
  if (!announcement) return null
  const { url, title } = announcement
  return (
    (preview && previewCardHtml159(preview)) ??
    html`<p><a href="${url}" target="_blank" rel="noopener noreferrer">${title || 'Announcement'}</a></p>`
  )
}

/**
 * Null means that nothing is known, and then the paragraph is left out instead of guessing. Parts
 * that don't apply stay in the list as false.
 */
function explained({ params, paramsActive, openWeights, leg }: ModelMeta): (Markup | false)[] {
  const promise = modelRetention156(leg)
  const tell = (lead: string, text: string) => html`<p class="setting-note"><strong>${lead}</strong> ${text}</p>`
  return [
    // On the own server it is read from the name, which says nothing of how the model works.
    params !== null &&
      leg !== OWN_SERVER &&
      tell(
        'Total vs active.',
        paramsActive
          ? `This model has ${params} parameters in total, but only about ${paramsActive} work on each word you send — the rest are specialists that stay asleep unless the question needs them. That is why a huge model can still answer fast.`
          : `All ${params} parameters work on every word.`,
      ),
    openWeights !== null &&
      tell(
        'What “open” means.',
        openWeights === 'open'
          ? 'Its weights are published, so anyone can download and run this model themselves.'
          : 'Its weights are not published — it only answers through the service that runs it.',
      ),
    (promise === 'zero' || promise === 'may-log') &&
      tell(
        'What the saving promise covers.',
        'This is about the words you send and the replies you get — not the technical details like how many tokens were used, which every service keeps for billing. Even “nothing is saved” has limits: a service may keep short logs to investigate abuse, and when a service passes your words to another provider, that provider’s rules apply instead.',
      ),
  ]
}

/** Never measured here, and never taken from a relative of the model. */
const scores = new Map([['z-ai/glm-5.3', { value: 69, version: 'DeepSWE v1.1, max' }]])

function published(id: string): Markup | null {
  const score = scores.get(id)
  if (!score) return null
  return html`<section><h4>Published benchmarks</h4>
    <p>DeepSWE <strong>${score.value}%</strong> <small>${score.version}</small></p>
    <p class="setting-note">Published scores for the base model, not Vexora’s own tests.</p></section>`
}

// Registered once, on the body and not on the button, because `fill` draws a new button each time.
onPress(sheet.body, {
  'data-watch': () => {
    // The result isn't looked at: the drawing after it asks for the stored setting again, so the
    // label shows what was really kept.
    setNotifyModel190(shown, !notifyModelWatched190(shown))
    fill()
  },
})
