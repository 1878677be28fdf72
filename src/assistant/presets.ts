/*
 * Keeps the user's named choices of model in the device store, and applies, shares, replaces and
 * deletes them. The list is not held in memory: it is read when needed and written back whole by
 * `savePresets159`. A preset is found by its name, and `applyPreset159` hands that name to the
 * chat along with the model, which is why a deletion also calls `forgetPreset`.
 */
import { chooseModel, forgetPreset, shortName } from '#assistant/chat-model'
import { readDevice, writeDevice } from '#core/device-store'
import { isRecord } from '#core/readers'
import type { Chat } from '#core/records'
import { copyText } from '#kit/clipboard'
import { promptSheet176 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { pickedModel76 } from '#models/picked-model'
import { cut } from '#rules/text'

/** A name for a choice of model, on this device only. */
export interface Preset {
  /**
   * Serves as the key: a save drops whatever else has the same name.
   */
  name: string
  /** Empty for Auto. */
  model: string
}

const key = 'vexora_presets159'
const most = 20
const longestName = 60

/**
 * Bad data is passed over: anything but a list gives no presets, an entry without a name is
 * dropped, and a model that is not text reads as Auto.
 */
export function loadPresets159(): Preset[] {
  return readDevice(key, (value) =>
    (Array.isArray(value) ? value : []).flatMap((entry: unknown) =>
      isRecord(entry) && typeof entry.name === 'string' && entry.name
        ? { name: entry.name, model: typeof entry.model === 'string' ? entry.model : '' }
        : [],
    ),
  )
}

/**
 * Drops everything after the twentieth without a word, so a caller that wants to refuse has to
 * count first.
 */
export function savePresets159(presets: readonly Preset[]): boolean {
  return writeDevice(key, presets.slice(0, most))
}

export function presetLabel159(model: string): string {
  return model ? shortName(model) || model : 'Auto'
}

export function applyPreset159(chat: Chat, name: string): boolean {
  const preset = presetNamed(name)
  // Auto is an empty string in a preset but null in a chat.
  if (preset) chooseModel(chat, { model: preset.model || null, preset: name })
  return preset !== undefined
}

/** Opens Vexora with the preset's model. */
export async function copyPresetLink(name: string): Promise<boolean> {
  // An empty model, and a name that is not found, both go into the link as `auto`.
  const model = presetNamed(name)?.model || 'auto'
  const { origin, pathname } = location
  const link = `${origin}${pathname}?model=${encodeURIComponent(model)}&preset=${encodeURIComponent(name)}`
  const isCopied = await copyText(link)
  if (!isCopied) notify20('fail', 'The link could not be copied.')
  return isCopied
}

export function deletePreset(name: string): void {
  savePresets159(loadPresets159().filter((preset) => preset.name !== name))
  forgetPreset(name)
}

/** Under a name that is there already it takes the place of that preset. */
export async function savePickAsPreset(chat: Chat): Promise<void> {
  const model = pickedModel76(chat)
  if (!model) return
  const answer = await promptSheet176('Name this preset', {
    initial: presetLabel159(model),
    maxlength: longestName,
    requireNonEmpty: true,
    emptyMessage: 'Type a name first',
  })
  // Trimmed again because the cut can leave a blank at the end, as with 59 letters, a blank and
  // more letters. A sheet closed without an answer gives an empty name and ends here.
  const name = cut(answer?.trim() ?? '', longestName).trim()
  if (!name) return
  const others = loadPresets159().filter((preset) => preset.name !== name)
  // The preset being replaced is not counted. At most nineteen others get past this, so the new
  // one at the end is never cut off by `savePresets159`.
  if (others.length >= most) notify20('fail', `You can keep ${most} presets — delete one first.`)
  else if (!savePresets159([...others, { name, model }])) notify20('fail', 'The preset could not be saved.')
}

function presetNamed(name: string): Preset | undefined {
  return loadPresets159().find((preset) => preset.name === name)
}
