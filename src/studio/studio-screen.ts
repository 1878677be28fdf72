/*
 * Draws the studio screen, where a prompt, a model, its settings and attached media are chosen and
 * an order is sent. `draw` builds the markup from the saved choices and from `composer`, which
 * holds the open panel and the banner. The markup names its actions in `data-press` and its fields
 * in `name`, and the tables `presses`, `changes` and `inputs` answer to those names, so both sides
 * must be renamed together. `opened` fills the results area and adds the keyboard, and `closed`
 * stores what is still unsaved. Button and keys both order through `generate`, which checks again
 * whether an order is possible.
 */
import './gallery/gallery.late.css'
import './studio.late.css'
import { late } from '#core/late'
import { paintNow, repaint } from '#core/shows'
import { save } from '#core/storage'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { matches } from '#kit/screen-size'
import type { ScreenView } from '#kit/settings-table'
import { genValidateVideoPlane140 } from '#studio/ask-server'
import {
  capOf,
  genAttachRecord135,
  genLibraryFind135,
  genLibraryRefresh135,
  genMediaFor135,
  genRemoveMedia135,
} from '#studio/attached-media'
import { describeGenModel133, findModel, genModelMark141, genModelsFor133 } from '#studio/find-model'
import { genGallerySurface137 } from '#studio/gallery/view'
import { keyLamp, keyLine } from '#studio/key-lamp'
import { lookForMakers, makerOf, nameOfModel, serverFor, toChoose, whyNoMaker } from '#studio/makers'
import { assetChanges, assetPresses, assetsPanel, fullText, takeFiles } from '#studio/media-picker'
import { GEN_MEDIA_ROLES139, GEN_ROLE_TAGS134, roleAccept134, roleLabel134, rolesOf135 } from '#studio/media-roles'
import {
  allows,
  countKeyOf,
  countOf134,
  GEN_COUNT_KEYS134,
  settingLabel134,
  settingPillLabel134,
  settingValueLabel134,
} from '#studio/model-settings'
import { genSubmit133 } from '#studio/order'
import { showResults } from '#studio/results'
import { composer, genShowBanner133, openPanel } from '#studio/studio-state'
import type { GenModel, MediaRole, SettingField, SettingValue, Surface } from '#studio/types'
import {
  genActiveSetModel139,
  genActiveSetSurface139,
  genBatch133,
  genMediaEntries135,
  genPickedModel133,
  genPromptGet139,
  genPromptSet139,
  genSettingsFor134,
  genSettingsSet139,
  genSurface133,
} from '#studio/what-is-chosen'

/**
 * `satisfies` makes a surface without an entry a type error, while `as const` keeps the texts
 * exact. The order of the keys is the order of the buttons.
 */
const surfaces = {
  image: {
    name: 'Image',
    hint: 'Describe the image — subject, style, light, lens…',
    starters: [
      'A red kite over a grey sea, film grain',
      'A fox reading by a window, ink drawing',
      'A tiny house in a teacup, soft light',
      'A lighthouse in a storm, oil on canvas',
      'Portrait of an old fisherman, window light, 85 mm',
      'A bowl of ripe figs on dark slate, seen from above',
      'A night market in the rain, neon on wet stone',
      'A paper-cut forest with a small red fox',
    ],
  },
  video: {
    name: 'Video',
    hint: 'Describe the shot — subject, camera move, light, pacing…',
    starters: [
      'A paper boat drifts down a rainy street, low camera',
      'A slow pan over a mountain lake at dawn',
      'A cat jumps onto a piano and looks surprised',
      'Waves roll towards the camera at sunset, slow motion',
      'A drone flies along a foggy mountain road',
      'Steam rises from a cup of tea, close-up, morning light',
      'A train passes a snowy village, seen from a hill',
    ],
  },
} as const satisfies Record<Surface, unknown>

/** Those that are offered now. Each time that the prompt is empty again, there are others. */
const offered: Partial<Record<Surface, readonly string[]>> = {}

/**
 * Gives each text a random place, sorts by it and takes three. The pick is kept in `offered`, or
 * the starters would change with every repaint.
 */
function startersFor(surface: Surface): readonly string[] {
  offered[surface] ??= surfaces[surface].starters
    .map((text) => ({ text, place: Math.random() }))
    .sort((one, other) => one.place - other.place)
    .slice(0, 3)
    .map(({ text }) => text)
  return offered[surface]
}

const isMac = () => /Mac|iPhone|iPad|iPod/.test(navigator.userAgent)

/**
 * Safe to call at any time for the drawing itself, but it does forget the offered starters once
 * there is a prompt. The results area is left empty here, because `showResults` fills it.
 */
export function draw(): Markup {
  const surface = genSurface133()
  const model = findModel(genPickedModel133())
  const prompt = genPromptGet139(surface)
  const { hint } = surfaces[surface]
  // A prompt of spaces counts as empty, here as in `whyNot`, so the starters stay while only
  // blanks are typed.
  if (prompt.trim()) delete offered[surface]
  const { banner } = composer
  const count = genBatch133()
  const label = count > 1 ? `Generate ${count} results` : 'Generate'
  const why = whyNot(model, prompt)
  return html`<div class="studio">
    <div class="studio-row">
      <div class="gallery-scopes" role="group" aria-label="Surface">${(Object.keys(surfaces) as Surface[]).map((one) => html`<button type="button" aria-pressed="${String(one === surface)}" data-press="surface" data-id="${one}">${surfaces[one].name}</button>`)}</div>
      <button type="button" class="button quiet" data-press="gallery">${icon('image')} Gallery</button>
    </div>
    <div class="studio-dock">
      ${banner && html`<p class="studio-banner" role="alert" data-kind="${banner.kind}"><span>${banner.text}</span><button type="button" class="icon-button" data-press="dismiss" aria-label="Dismiss">${icon('close')}</button></p>`}
      <textarea id="genPrompt133" class="input" name="prompt" rows="3" maxlength="4000" dir="auto" autocomplete="off" aria-label="Generation prompt" placeholder="${hint}">${prompt}</textarea>
      ${!prompt.trim() && html`<div class="studio-choices">${startersFor(surface).map((text) => html`<button type="button" data-press="starter" data-id="${text}">${text}</button>`)}</div>`}
      <div class="studio-choices">
        <button type="button" id="genModelBtn133" aria-expanded="${String(composer.panel?.kind === 'models')}" data-press="models">${model && markOf(model.id)} Model: ${model ? nameOfModel(model) : 'none'} ▾</button>
        ${model && pills(model)}
        ${keyLamp(surface)}
      </div>
      ${keyLine(surface, model)}
      ${composer.panel?.kind === 'models' && modelList(surface, composer.panel.query)}
      ${composer.panel?.kind === 'setting' && model && settingPanel(model, composer.panel.key)}
      ${model && mediaRow(model, surface)}
      ${assetsPanel()}
      <div class="studio-row">
        ${model && batch(model, count)}
        <button type="button" id="genGenerate133" class="button primary" data-press="generate" ${why && html`disabled`} title="${why || label}">${label} <kbd>${isMac() ? '⌘↵' : 'Ctrl↵'}</kbd></button>
      </div>
      ${model && note(model)}
    </div>
    <div id="genResult133" data-own></div>
  </div>`
}

/** Why the button can't be pressed yet: nobody should learn it only after the press. */
function whyNot(model: GenModel | undefined, prompt: string): string {
  // An empty string means that the button can be pressed. The prompt is asked for first, and the
  // model must be known before its maker and its media can be checked.
  if (!prompt.trim()) return 'Write a prompt first'
  if (!model) return 'No model is set up yet'
  return whyNotMade(model) || whatIsMissing(model)
}

function note(model: GenModel): Markup | null {
  // A missing maker comes before missing media, since only that can be mended on the makers page
  // and so gets a button.
  const why = whyNotMade(model)
  if (!why) return whatIsMissing(model) ? html`<p class="setting-note">${whatIsMissing(model)}</p>` : null
  // With an address there is a server already, so it is to be checked rather than connected.
  const next = serverFor(model.surface)?.address ? 'Check the server' : 'Connect one'
  return html`<p class="setting-note">${why}</p>
    <div class="setting-buttons"><button type="button" class="button" data-press="connect">${next}</button></div>`
}

function whatIsMissing(model: GenModel): string {
  // Only media in roles that this model takes are counted. What was attached for another model is
  // ignored here, not removed.
  const attached = genMediaEntries135(model.surface).filter(({ role }) => model.roles[role])
  return model.surface === 'video' ? genValidateVideoPlane140(model, attached) : ''
}

function whyNotMade({ id, surface, label }: GenModel): string {
  // Only `null` means that nothing makes this model. `undefined` passes as no objection, and
  // `modelList` likewise writes “not set up” for `null` alone.
  return makerOf(id) === null
    ? whyNoMaker(surface) || `Nothing here makes ${surface === 'video' ? 'videos' : 'pictures'} with ${label}.`
    : ''
}

/**
 * A model has either an icon file, used as a mask, or a hue for a plain coloured mark.
 */
function markOf(id: string): Markup {
  const mark = genModelMark141(id)
  return mark.kind === 'icon'
    ? html`<span class="model-mark" style="mask-image: url('/assets/model-icons/${mark.file}')"></span>`
    : html`<span class="model-mark" style="background: hsl(${mark.hue}, 65%, 55%)"></span>`
}

function modelList(surface: Surface, query: string): Markup {
  const picked = genPickedModel133(surface)
  const all = toChoose(genModelsFor133(surface), picked)
  // An empty query is part of every text, so without a search all models are shown.
  const wanted = query.trim().toLowerCase()
  // Name, id and description are searched as one text, so a query can match any of them, or run
  // across the space between two.
  const shown = all.filter((model) =>
    `${nameOfModel(model)} ${model.id} ${describeGenModel133(model)}`.toLowerCase().includes(wanted),
  )
  // A search that leaves 3 out of 12 reads “3 of 12 models”; without one, the surface and the
  // total are named.
  const head = wanted ? `${shown.length} of ${all.length} models` : `${surfaces[surface].name} models · ${all.length}`
  return html`<section class="studio-panel" aria-label="Generation models">
    <input type="search" class="input" name="modelQuery" placeholder="Search models" aria-label="Search models" autocomplete="off" value="${query}" />
    <p class="setting-note">${head}</p>
    <div class="model-list">${shown.map((model) => {
      const maker = makerOf(model.id)
      return html`<button type="button" data-key="${model.id}" data-press="pickModel" data-id="${model.id}" ${model.id === picked && html`aria-current="true"`}>${markOf(model.id)}<span><strong>${nameOfModel(model)}${model.id === picked && ' ✓'}</strong><small>${describeGenModel133(model)}${maker ? ` · ${maker.by}` : maker === null && ' · not set up'}</small></span></button>`
    })}</div>
    ${
      shown.length === 0 &&
      html`<p class="setting-note">${wanted && `No model matches “${query.trim()}”. `}The ${surface} catalog holds ${all.length} models.</p>
      ${wanted && html`<div><button type="button" class="button" data-press="clearModelQuery">Clear search</button></div>`}`
    }
  </section>`
}

/** A server at home takes no others. */
const takenAtHome = ['aspectRatio', 'resolution', 'duration']

/**
 * Count settings are left out because `batch` has its own buttons for them. For a model made by
 * one's own server, only the keys in `takenAtHome` remain.
 */
const shownSettings = (model: GenModel) =>
  Object.entries(model.settings).filter(
    ([key]) => !GEN_COUNT_KEYS134.includes(key) && (!makerOf(model.id)?.isOwn || takenAtHome.includes(key)),
  )

/**
 * A boolean pill shows whether it is pressed, as a press switches it at once. The others show
 * whether their panel is open.
 */
function pills(model: GenModel): Markup[] {
  const values = genSettingsFor134(model.id)
  const { panel } = composer
  return shownSettings(model).map(([key, { type }]) => {
    const value = settingValueLabel134(key, values[key])
    const state =
      type === 'boolean'
        ? html`aria-pressed="${String(values[key] === true)}"`
        : html`aria-expanded="${String(panel?.kind === 'setting' && panel.key === key)}"`
    return html`<button type="button" id="gen-setting-${model.id}-${key}" ${state} data-press="setting" data-id="${key}" aria-label="${settingLabel134(key)}: ${value}">${settingPillLabel134(key)} <b>${value}</b>${type !== 'boolean' && ' ▾'}</button>`
  })
}

/**
 * Draws nothing when the model has no such setting, so an open panel whose key doesn't fit does no
 * harm.
 */
function settingPanel(model: GenModel, key: string): Markup | null {
  const field = model.settings[key]
  const value = genSettingsFor134(model.id)[key]
  if (!field) return null
  return html`<section class="studio-panel" aria-label="Setting"><p>${settingLabel134(key)}: ${settingValueLabel134(key, value)}</p>${control(key, field, value)}</section>`
}

function control(key: string, field: SettingField, value: SettingValue | undefined): Markup | null {
  // The value goes out as text in the markup and comes back through `inputs.range`, which makes it
  // a number again.
  if (field.type === 'range') {
    const { min, max, step = 1 } = field
    return html`<input type="range" name="range" data-id="${key}" min="${min}" max="${max}" step="${step}" value="${String(value)}" aria-label="${settingLabel134(key)}" />`
  }
  // A boolean needs no control, since its pill is the switch.
  if (field.type !== 'enum') return null
  const options = field.values.map(
    (one) =>
      html`<button type="button" aria-pressed="${String(one === value)}" data-press="choose" data-id="${one}">${settingValueLabel134(key, one)}</button>`,
  )
  return html`<div class="studio-choices">${options}</div>`
}

/**
 * One chooser for each role that the model takes, then a strip with all that is attached, in the
 * order of the roles.
 */
function mediaRow(model: GenModel, surface: Surface): Markup | null {
  const roles = rolesOf135(model)
  if (roles.length === 0) return null
  const buttons = roles.map((role) => {
    const { length } = genMediaFor135(surface, role)
    // A cap above 1 lets several files be picked at once. The count, such as “(2/4)”, appears only
    // when something is attached.
    const cap = model.roles[role] ?? 0
    return html`<label class="chooser">${icon('attach')} ${roleLabel134(role)}${length > 0 && ` (${length}/${cap})`}<input type="file" name="media-${role}" accept="${roleAccept134(role)}" ${cap > 1 && html`multiple`} /></label>`
  })
  const strip = roles.flatMap((role) =>
    genMediaFor135(surface, role).map(({ id, kind, name, recordId }) => {
      // The entry holds only a `recordId`, and the picture's address is looked up in the library.
      // Until it is found there, a plain sign stands in its place.
      const url = genLibraryFind135(recordId)?.url
      return html`<span class="asset small" data-key="${id}">${kind === 'image' && url ? html`<img src="${url}" alt="" />` : '▣'}<span>${GEN_ROLE_TAGS134[role].toUpperCase()} ${name}</span><button type="button" class="icon-button" data-press="removeMedia" data-id="${id}" aria-label="Remove ${roleLabel134(role)}">${icon('close')}</button></span>`
    }),
  )
  return html`<div class="studio-choices">${buttons}<button type="button" data-press="assets">${icon('library')} Library</button></div>
    ${strip.length > 0 && html`<div class="studio-strip">${strip}</div>`}`
}

function batch(model: GenModel, count: number): Markup {
  // A model without a count setting has an empty list here, so both buttons are disabled and no
  // largest number is shown.
  const counts = countOf134(model, countKeyOf(model) ?? '') ?? []
  // With counts 1, 2, 4 and 2 chosen, the index is 1, so Fewer leads to 1 and More to 4. At 1,
  // Fewer would look at index -1, finds nothing and is disabled.
  const step = (by: number, sign: string, name: string) =>
    html`<button type="button" class="icon-button" data-press="batch" data-id="${by}" aria-label="${name} results" ${!counts[counts.indexOf(count) + by] && html`disabled`}>${sign}</button>`
  return html`<div class="studio-batch" role="group" aria-label="Batch size">Batch ${step(-1, '−', 'Fewer')}<b>${count}${counts.length > 1 && ` / ${counts.at(-1)}`}</b>${step(1, '+', 'More')}</div>`
}

/** The picked one stands in the middle of the list, and typing searches at once. On a phone that would bring up the keys. */
function showPickedModel(): void {
  // The list must be in the page before it can be measured, so the waiting repaint is done now.
  paintNow()
  const list = document.querySelector('.model-list')
  const picked = list?.querySelector<HTMLElement>('[aria-current]')
  // For a button 60 high at 900 in a list 300 high, this gives 900 - (300 - 60) / 2 = 780, which
  // leaves 120 above and below it.
  if (list && picked) list.scrollTop = picked.offsetTop - (list.clientHeight - picked.offsetHeight) / 2
  const field = list?.parentElement?.querySelector('input')
  if (!matches('(pointer: coarse)')) field?.focus({ preventScroll: true })
}

/**
 * An unknown id changes nothing and only raises a banner. Otherwise the panel closes and the
 * choice is stored for the present surface.
 */
export function genPickModel133(id: string): void {
  if (!findModel(id)) {
    genShowBanner133(`Unknown model: ${id}`, 'error')
    return
  }
  genActiveSetModel139(genSurface133(), id)
  openPanel(null)
  save()
}

/** Values that the model no longer allows are dropped: only the one that is being set can be refused. */
export function genSetSetting134(id: string, key: string, value: unknown): void {
  const model = findModel(id)
  // The new value is checked before anything is written, so a refused one leaves the settings as
  // they were.
  if (!model || !allows(model, key, value)) {
    genShowBanner133(model ? `Invalid ${key}` : `Unknown model: ${id}`, 'error')
    return
  }
  const present = Object.entries(genSettingsFor134(id)).filter(([name, one]) => allows(model, name, one))
  // The new value is spread last, so it replaces the present one of the same key.
  genSettingsSet139(id, { ...Object.fromEntries(present), [key]: value })
  save()
}

/** In milliseconds: nobody means to pay twice with a double click, or with keys that are held. */
const sameClick = 600
/**
 * Minus infinity makes the time since the last press infinite, so the very first press always
 * counts.
 */
let pressedAt = Number.NEGATIVE_INFINITY

async function generate(): Promise<void> {
  const surface = genSurface133()
  // The time is renewed even by a press that is then ignored. Held keys that repeat every 30 ms
  // therefore stay blocked until there is a pause of at least 600 ms.
  const before = pressedAt
  pressedAt = performance.now()
  if (pressedAt - before < sameClick) return
  // The keyboard gets here without the button, so its disabled state stops nothing. The reasons
  // are checked again, before the old banner and the panel are cleared.
  if (whyNot(findModel(genPickedModel133()), genPromptGet139(surface))) return
  composer.banner = null
  openPanel(null)
  const outcome = await genSubmit133()
  // Without an outcome there is nothing to tell, and the banner stays empty.
  if (outcome) genShowBanner133(outcome.text, outcome.kind)
}

/**
 * The one pending save of typed words: `write` restarts it and `closed` cancels it.
 */
let saving: ReturnType<typeof setTimeout> | undefined

/** The words are kept at once, and stored when the typing rests. */
function write(text: string): void {
  genPromptSet139(genSurface133(), text)
  clearTimeout(saving)
  // Each key moves the save, so it comes 800 ms after the last one. The state already holds the
  // text by then.
  saving = setTimeout(save, 800)
}

export const presses: NonNullable<ScreenView['presses']> = {
  ...assetPresses,
  surface(surface) {
    genActiveSetSurface139(surface)
    // An open panel belongs to the surface that is being left: its models, its settings or its
    // media.
    composer.panel = null
    save()
  },
  gallery() {
    // The gallery is set to the present surface before it opens, so that it starts with the same
    // kind of result.
    genGallerySurface137(genSurface133())
    late.openSettingsScreen76?.('genGallery137')
  },
  connect: () => late.openSettingsScreen76?.('settings-makers'),
  dismiss() {
    composer.banner = null
  },
  starter(text, button) {
    // Goes the same way as typing, so a starter is also stored after the pause.
    write(text)
    button.closest('.studio')?.querySelector('textarea')?.focus()
  },
  models() {
    // Read before `openPanel` changes the panel, since the answer is needed again afterwards. A
    // second press closes the list.
    const isOpening = composer.panel?.kind !== 'models'
    openPanel(isOpening ? { kind: 'models', query: '' } : null)
    if (isOpening) showPickedModel()
  },
  clearModelQuery(_, button) {
    // The field is found first, because the pressed button is drawn only while there is a query,
    // and the repaint can take it out of the panel.
    const field = button.closest('.studio-panel')!.querySelector('input')!
    openPanel({ kind: 'models', query: '' })
    field.focus()
  },
  pickModel: genPickModel133,
  setting(key) {
    const id = genPickedModel133()
    const value = genSettingsFor134(id)[key]
    // A setting without a value yet counts as off, so the first press makes it `true`.
    if (findModel(id)?.settings[key]?.type === 'boolean') return genSetSetting134(id, key, value !== true)
    const isOpen = composer.panel?.kind === 'setting' && composer.panel.key === key
    openPanel(isOpen ? null : { kind: 'setting', key })
  },
  choose(value) {
    // The button carries only the value. The key is in the open panel, which is why the panel is
    // closed after this and not before.
    if (composer.panel?.kind === 'setting') genSetSetting134(genPickedModel133(), composer.panel.key, value)
    composer.panel = null
  },
  // `by` is “1” or “-1” as text, from a button or from `steps`. At either end of the list there is
  // no next count and nothing happens, which matters for the keys, as they don't heed a disabled
  // button.
  batch(by) {
    const model = findModel(genPickedModel133())
    const key = model && countKeyOf(model)
    const counts = (model && key && countOf134(model, key)) || []
    const next = counts[counts.indexOf(genBatch133()) + Number(by)]
    if (model && key && next) genSetSetting134(model.id, key, String(next))
  },
  removeMedia: (id) => genRemoveMedia135(genSurface133(), id),
  generate: () => void generate(),
}

const takeMedia = (role: MediaRole) => (_: string, element: HTMLElement) => {
  const field = element as HTMLInputElement
  // Copied into an array before the field is cleared, because clearing empties the field's own
  // list of files.
  const files = [...(field.files ?? [])]
  // With its value cleared, the field reports a change even when the same file is picked again.
  field.value = ''
  // Held for the callback too, so files go to the surface they were picked for, even if another is
  // chosen meanwhile.
  const surface = genSurface133()
  const cap = capOf(surface, role)
  // The room that is left: with a cap of 4 and 3 attached it is 1. It never falls below 0, even if
  // more is attached than this model takes.
  return takeFiles(role, files, Math.max(0, cap - genMediaFor135(surface, role).length), (id) => {
    // The role can fill up in the meantime, so this is checked again for each file. The banner
    // appears only if the role is really full, not for another refusal.
    if (!genAttachRecord135(surface, role, id) && genMediaFor135(surface, role).length >= cap) {
      genShowBanner133(fullText(role, cap), 'error')
    }
  })
}

/**
 * One entry for each role, under the name that `mediaRow` gives its file field, such as `media-`
 * and the role.
 */
export const changes: NonNullable<ScreenView['changes']> = {
  ...assetChanges,
  ...Object.fromEntries(GEN_MEDIA_ROLES139.map((role) => [`media-${role}`, takeMedia(role)])),
}

export const inputs: NonNullable<ScreenView['inputs']> = {
  prompt: write,
  // A field gives its value as text, and the setting is checked and kept as a number.
  range: (value, field) => genSetSetting134(genPickedModel133(), field.dataset.id ?? '', Number(value)),
  modelQuery(query, field) {
    // Changed in place rather than through `openPanel`, and only while the list is open, so late
    // typing can't open it again.
    if (composer.panel?.kind === 'models') composer.panel.query = query
    // What fits best comes first.
    field.closest('.studio-panel')?.querySelector('.model-list')?.scrollTo?.(0, 0)
  },
}

/**
 * Up and right mean more, down and left mean fewer. The steps are text because `presses.batch`
 * takes them as a button's `data-id`.
 */
const steps: Readonly<Record<string, string>> = { ArrowUp: '1', ArrowRight: '1', ArrowDown: '-1', ArrowLeft: '-1' }
/**
 * Result areas that already have their listener. Held weakly, so an area that has left the page
 * can be freed.
 */
const followed = new WeakSet<Element>()

export function opened(body: HTMLElement): void {
  void lookForMakers()
  void genLibraryRefresh135()
  const area = body.querySelector<HTMLElement>('#genResult133')
  // Makers and library are looked up at every opening, but the rest is done once for each area. A
  // second key listener would move the batch two steps at a time.
  if (!area || followed.has(area)) return
  followed.add(area)
  showResults(area)
  body.addEventListener('keydown', (event) => {
    const tab = (event.target as Element).closest('[role=tab]')
    if (tab && /^Arrow(?:Left|Right)$/.test(event.key)) {
      event.preventDefault()
      // Takes the first tab that isn't selected, whichever arrow was pressed. It is found before
      // the click, which may change what is selected.
      const other = tab.parentElement!.querySelector<HTMLElement>('[role=tab][aria-selected=false]')
      other?.click()
      other?.focus()
    }
    const step = (event.target as Element).closest('.studio-batch') && steps[event.key]
    if (step) {
      event.preventDefault()
      // `batch` uses only the step; the body is passed because a press expects an element.
      presses.batch!(step, body)
    }
    // While an input method is composing, Enter belongs to the word being written and must not
    // order anything.
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey) && !event.isComposing) {
      event.preventDefault()
      void generate()
    }
  })
}

export function back(): boolean {
  // Read before the panel is closed. The result tells whether this step back was used up by
  // closing a panel.
  const isOpen = composer.panel !== null
  openPanel(null)
  return isOpen
}

export function closed(): void {
  // The waiting save is dropped and done at once, so words typed in the last 800 ms are stored as
  // well.
  clearTimeout(saving)
  composer.panel = null
  save()
  repaint()
}
