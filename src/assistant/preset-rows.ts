/*
 * Draws the section of saved presets and supplies the handlers for its presses. The two halves
 * meet in the `data-preset` attributes: `presetRows` writes a preset's name into them, and
 * `presetPresses` keys its handlers by the same attributes. The presets are read again at each
 * drawing, so a deletion or a save ends in `changed`, while a choice that succeeds ends in `done`.
 */
import {
  applyPreset159,
  copyPresetLink,
  deletePreset,
  loadPresets159,
  presetLabel159,
  savePickAsPreset,
} from '#assistant/presets'
import type { Chat } from '#core/records'
import { type IconName, icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import { pickedModel76 } from '#models/picked-model'

/** The user's own names for models. Without any, there is only the way to make one of what is chosen. */
export function presetRows(chat: Chat): Markup | null {
  const picked = pickedModel76(chat)
  const presets = loadPresets159()
  // With a pick but no presets the section still appears, holding only the save button.
  if (presets.length === 0 && !picked) return null
  return html`<section class="model-group" data-key="presets">
    <h3 class="model-leg76">Presets <small>— Your saved model picks</small></h3>
    ${presets.map(({ name, model }) => {
      const isPicked = model === picked
      return html`<div class="model-row76" data-key="preset ${name}">
        <button type="button" class="row" data-preset="${name}" ${isPicked && html`aria-current="true"`}>
          <span class="row-text"><span class="model-name" dir="auto">${name}</span><small>${presetLabel159(model)}</small></span>${isPicked && icon('check')}
        </button>
        <button type="button" class="icon-button" data-preset-link="${name}" title="Copy link" aria-label="Copy a link to ${name}">${icon('link')}</button>
        <button type="button" class="icon-button" data-preset-delete="${name}" title="Delete" aria-label="Delete ${name}">${icon('delete')}</button>
      </div>`
    })}
    ${picked && html`<div class="model-row76" data-key="new preset"><button type="button" class="row" data-preset-save>${icon('add')}<span class="row-text">Save the current model as a preset</span></button></div>`}
  </section>`
}

interface Place {
  /**
   * Asked at each press rather than held, so that the press acts on the chat of that moment.
   */
  chat(): Chat
  /** One has been chosen. */
  done(): void
  /**
   * Called after a deletion, and also after the naming sheet when nothing was saved there.
   */
  changed(): void
}

/**
 * In milliseconds, from the tick back to the link icon.
 */
const copiedFor = 1200

/** What the rows do, for `onPress`. */
export function presetPresses({
  chat,
  done,
  changed,
}: Place): Record<string, (name: string, element: HTMLElement) => void> {
  return {
    'data-preset-link': async (name, button) => {
      // A failed copy leaves the button as it is; `copyPresetLink` has already told the user.
      if (!(await copyPresetLink(name))) return
      // Here `name` is an icon and hides the preset's name. The timer below passes both arguments
      // when it calls this again.
      const show = (title: string, name: IconName) => {
        button.title = title
        paint(button, icon(name))
      }
      show('Copied', 'check')
      setTimeout(show, copiedFor, 'Copy link', 'link')
    },
    'data-preset-delete': (name) => {
      deletePreset(name)
      changed()
    },
    'data-preset-save': () => void savePickAsPreset(chat()).then(changed),
    'data-preset': (name) => {
      // False means that no preset has this name any more, and then `done` is not called.
      if (applyPreset159(chat(), name)) done()
    },
  }
}
