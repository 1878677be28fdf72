import { type Adapters, adapterOf } from '#operations/kit/adapters'
import { type Later, settled } from '#operations/kit/connection'
import type { Given } from '#operations/kit/read'
import { isEmbeddedImage } from '#operations/ui-r16/css-text'
import {
  ask,
  changeOnceShown,
  clean,
  colour,
  inSteps,
  isRefused,
  type Refusal,
  refuse,
  safeId,
  text,
} from '#operations/ui-r16/frame'
import { isRecord, recordOf } from '#rules/record'

/** What the machine is busy with, the sound at the end of a job, and the colours of chats and projects. */

const statusScreen = 'settings-status105'
const liveAdapters = [
  'jumpToMachineResource',
  'subscribeMachineResourceUpdates',
  'updateMachineResourcesStatusPanel',
] as const

export interface MachineResources {
  ok: true
  status: 'READY'
  view: Record<string, unknown>
  /** Ends the updates. */
  unsubscribe: unknown
  selectRow: (row: unknown) => unknown
}

/** On the Status screen and among the commands. It follows what the app measures until it is told to end. */
export function buildLiveMachineResourcesViewR16(
  adapters: Adapters | null | undefined,
  options?: unknown,
): Later<MachineResources | Refusal> {
  const show = (reading: unknown) =>
    isRecord(reading)
      ? ask(adapters, 'updateMachineResourcesStatusPanel', statusScreen, clean(reading))
      : refuse('INVALID', 'The machine update is not available.')
  const selectRow = (row: unknown) =>
    safeId(row) ? ask(adapters, 'jumpToMachineResource', row) : refuse('INVALID', 'That row cannot be opened.')

  return inSteps<MachineResources | Refusal>(function* () {
    const notLoaded = refuse('ERROR', 'Live machine information could not be loaded.')
    const view = yield settled(ask(adapters, 'readMachineResourcesView', clean(options)), notLoaded)
    if (isRefused(view)) return view
    if (!isRecord(view)) return refuse('MISSING', 'Live machine information is not available.')
    const command = { label: 'Machine resources', actionId: 'machine-resources' }
    const registered = yield ask(adapters, 'registerMachineResourcesPaletteAction', command)
    if (isRefused(registered)) return registered
    const mounted = yield ask(adapters, 'mountMachineResourcesStatusPanel', statusScreen, clean(view))
    if (isRefused(mounted)) return mounted
    if (!liveAdapters.every((name) => adapterOf(adapters, name))) {
      return refuse('MISSING', 'Live machine updates or row opening are not connected.')
    }
    const stream = yield ask(adapters, 'subscribeMachineResourceUpdates', show)
    if (isRefused(stream)) return stream
    const unsubscribe = adapterOf(stream, 'unsubscribe')
    if (!unsubscribe) return refuse('MISSING', 'The live machine update stream is not connected.')
    return { ok: true, status: 'READY', view: clean(view), unsubscribe, selectRow }
  })
}

const mostBytes = 20 * 1024 * 1024
const sounds: Readonly<Record<string, readonly string[]>> = {
  mp3: ['audio/mpeg', 'audio/mp3'],
  wav: ['audio/wav', 'audio/x-wav', 'audio/wave'],
  ogg: ['audio/ogg', 'application/ogg'],
}

function importSound(adapters: unknown, file: unknown): unknown {
  const { name: given, type: told, size } = recordOf(file)
  if (typeof size !== 'number' || !(size >= 0 && size <= mostBytes)) {
    return refuse('INVALID', 'Choose an MP3, WAV or OGG file no larger than 20 MB.')
  }
  const name = text(given, 240)
  const extension = name.toLowerCase().split('.').at(-1)!
  const types = Object.hasOwn(sounds, extension) ? sounds[extension]! : []
  const type = text(told, 100).toLowerCase() || `audio/${extension}`
  if (!types.includes(type)) return refuse('INVALID', 'Choose an MP3, WAV or OGG audio file.')
  return ask(adapters, 'importNotificationSound', file, { name, type, size })
}

export interface SoundList {
  ok: true
  status: 'READY'
  silent: boolean
  active: string | null
  choices: unknown[]
}

const listSounds = (adapters: unknown): Later<SoundList | Refusal> =>
  inSteps<SoundList | Refusal>(function* () {
    const choices = yield ask(adapters, 'listBuiltInNotificationSounds')
    if (isRefused(choices)) return choices
    if (!Array.isArray(choices)) return refuse('MISSING', 'Sound choices are not connected.')
    const chosen = yield ask(adapters, 'getActiveNotificationSound')
    if (isRefused(chosen) && chosen.status !== 'MISSING') return chosen
    const active = text(recordOf(chosen).id, 100) || null
    return { ok: true, status: 'READY', silent: !active, active, choices: clean(choices) }
  })

type SoundRequest = Given<'action' | 'file' | 'soundId' | 'previewId' | 'previewed' | 'confirmed'>

/** It is silent until somebody has heard a sound and chosen it. */
export function manageNotificationSoundsR16(adapters: Adapters | null | undefined, request?: SoundRequest): unknown {
  const { action, file, soundId, confirmed } = recordOf(request)
  const sound = safeId(soundId)
  switch (text(action, 24, 'list')) {
    case 'list':
      return listSounds(adapters)
    case 'import':
      return importSound(adapters, file)
    case 'bind-completion-events':
      return ask(adapters, 'subscribeNotificationSoundEvents', 'job-finished', 'agent-finished', 'terminal-exited')
    case 'preview':
      return sound ? ask(adapters, 'previewNotificationSound', sound) : refuse('INVALID', 'Choose a sound to preview.')
    case 'set-active':
      return changeOnceShown(
        'sound',
        sound ? request : {},
        (previewId) => ask(adapters, 'verifyNotificationSoundPreview', sound, previewId),
        () => ask(adapters, 'setActiveNotificationSound', sound),
      )
    case 'silent':
      return confirmed === true
        ? ask(adapters, 'setActiveNotificationSound', null)
        : refuse('DENIED', 'Confirm to keep notification sounds off.')
    default:
      return refuse('INVALID', 'That sound option is not recognised.')
  }
}

export interface ProjectStyle {
  accent?: string
  glyph?: string
  image?: string
}

/** A short sign, or one emoji: that of a family is written with eleven characters. */
const isSmall = (glyph: string): boolean =>
  glyph.length <= 8 || (glyph.length <= 16 && [...new Intl.Segmenter().segment(glyph)].length === 1)

/** How each part of a style is read, and what is said where it can't be. */
const styleParts = [
  ['accent', colour, 'Choose a valid accent colour.'],
  ['glyph', (value: unknown) => (isSmall(text(value)) ? text(value) : ''), 'Choose a single icon.'],
  [
    'image',
    (value: unknown) => (typeof value === 'string' && isEmbeddedImage(value.trim()) ? value.trim() : ''),
    'Use a PNG, JPEG, WebP or GIF image.',
  ],
] as const

function styleFrom(given: Record<string, unknown>): ProjectStyle | Refusal {
  const style: ProjectStyle = {}
  for (const [name, read, sentence] of styleParts) {
    if ((given[name] ?? null) === null) continue
    style[name] = read(given[name])
    if (!style[name]) return refuse('INVALID', sentence)
  }
  return style
}

type ColourRequest = Given<'chatId' | 'projectId' | 'action' | 'style' | 'previewId' | 'previewed' | 'confirmed'>

/** Each change is shown first. Who keeps it is the app. */
export function manageProjectColoursR16(adapters: Adapters | null | undefined, request?: ColourRequest): unknown {
  const { chatId, projectId, action, style: given } = recordOf(request)
  const targetId = safeId((chatId ?? '') === '' ? projectId : chatId)
  if (!targetId) return refuse('INVALID', 'Choose a chat or project first.')
  if (action === 'icon-picker') return ask(adapters, 'openProjectIconPicker', targetId)
  const style = styleFrom(recordOf(given))
  if (isRefused(style)) return style
  return inSteps<unknown>(function* () {
    const preview = yield ask(adapters, 'previewProjectStyle', targetId, style)
    if (isRefused(preview)) return preview
    if (action === 'apply') {
      return changeOnceShown(
        'colour',
        request,
        (previewId) => ask(adapters, 'verifyProjectStylePreview', targetId, previewId),
        () => ask(adapters, 'saveProjectStyle', targetId, style),
      )
    }
    const previewId = text(recordOf(preview).previewId, 160) || null
    return { ok: true, status: 'PREVIEW', targetId, style, preview: clean(preview), previewId }
  })
}
