/*
 * Puts a dialog over the page in which a photo is changed with sliders and buttons, and hands the
 * result to the caller as a PNG. The controls only write into one state object; preview and saved
 * picture are both drawn from that state and the untouched photo. One panel is remembered for the
 * whole module, and opening another closes it first. Cancelling, saving, failing and being
 * replaced all go through the panel's own close.
 */
import './editor.late.css'
import { guard } from '#core/guard'
import { raise } from '#kit/layers'
import { html, paint } from '#kit/markup'
import { onPress } from '#kit/page'
import { setSlider } from '#kit/slider'
import { EXPORT_MAX } from '#photos/change-photo'
import { DEFAULT_STATE, type PhotoState, renderToCanvas } from '#photos/editor-drawing'
import type { EditedPhoto, PhotoEditing } from '#photos/offers'
import { loadPicture } from '#photos/pictures'

/** The longer side of the picture that follows the sliders. */
export const PREVIEW_MAX = 1024
const patienceMs = 30_000

/**
 * Each field is a key of the state, the name of its input and a key of the defaults, so the three
 * have to agree.
 */
const sliders = [
  { field: 'brightness', label: 'Brightness', most: 200, unit: '%' },
  { field: 'contrast', label: 'Contrast', most: 200, unit: '%' },
  { field: 'blur', label: 'Blur', most: 10, unit: 'px' },
  { field: 'sepia', label: 'Sepia', most: 100, unit: '%' },
  { field: 'grayscale', label: 'Black & white', most: 100, unit: '%' },
  { field: 'invert', label: 'Invert', most: 100, unit: '%' },
] as const

interface Panel {
  element: HTMLElement
  close(reason: string): void
}

/**
 * Set once the dialog is on the page, and null again when that same panel closes.
 */
let panel: Panel | null = null

/** Closes the panel that is open, if any. */
export function close(reason: string = 'closed'): void {
  panel?.close(reason)
}

/** Lets the user change a photo by hand. It settles once the photo can be seen. */
export async function open({ image, ...callers }: PhotoEditing): Promise<{ close(): void }> {
  if (typeof document === 'undefined') throw new Error('no document to edit in')
  const { blob, dataUrl, name } = image
  if (!blob && !dataUrl) throw new Error('no photo was supplied to edit')
  // Comes after the checks, so a call without a photo leaves the open panel alone.
  close('replaced')
  const address = blob ? URL.createObjectURL(blob) : dataUrl!
  // Only an address made here from a blob has to be given back; a data URL holds nothing.
  const free = () => void (blob && URL.revokeObjectURL(address))
  const photo = await loadPicture(address, patienceMs)
  if (!photo) {
    free()
    throw new Error('the photo could not be loaded')
  }
  // Somebody else may have opened one while this photo was loading.
  close('replaced')
  const opened = show(photo, name, callers, free)
  return { close: () => opened.close('closed') }
}

/**
 * Builds the dialog and wires it up. The first drawing happens before it returns, so a photo that
 * can't be drawn makes open fail.
 */
function show(
  photo: HTMLImageElement,
  name: string | undefined,
  callers: Omit<PhotoEditing, 'image'>,
  free: () => void,
) {
  const element = Object.assign(document.createElement('div'), { className: 'backdrop photo-editor' })
  paint(element, frame())
  // The defaults are frozen, their border too, so the controls need a deep copy that they can
  // write to.
  const state = structuredClone(DEFAULT_STATE) as PhotoState
  const saveButton = element.querySelector<HTMLButtonElement>('[data-photo="save"]')!
  const preview = previewIn(element, photo, state)

  const own: Panel = {
    element,
    close(reason) {
      // Being on the page is the sign of being open: a second close, even one made from within
      // onClose, does nothing.
      if (!element.isConnected) return
      preview.stop()
      // Leaves the variable alone if it already points to another panel.
      if (panel === own) panel = null
      element.remove()
      lower()
      free()
      guard('Closing the photo editor', () => callers.onClose?.(reason), undefined)
    },
  }
  const save = async () => {
    if (saveButton.disabled) return
    // It is never enabled again, since success and failure both close the panel.
    saveButton.disabled = true
    let edited: EditedPhoto
    try {
      edited = await pictureOf(photo, state, preview.side(), name)
    } catch (error) {
      own.close('error')
      callers.onError?.(error)
      return
    }
    // Closing first means that onClose hears "saved" before onSave gets the picture. Errors keep
    // the same order.
    own.close('saved')
    callers.onSave?.(edited)
  }
  onPress(element, {
    'data-photo': (action) => {
      if (action === 'cancel') return own.close('cancelled')
      if (action === 'save') return void save()
      // Reset, turning and the two switches change the state in place, as the preview holds the
      // same object.
      changes[action]?.(state)
      preview.follow()
    },
  })
  // Only a click on the backdrop itself cancels; one inside the card has another target.
  element.addEventListener('click', ({ target }) => target === element && own.close('cancelled'))
  element.addEventListener('input', ({ target }) => {
    const { name: field, value } = target as HTMLInputElement
    Object.assign(state, { [field]: Number(value) || 0 })
    preview.follow()
  })

  document.body.append(element)
  const card = element.querySelector<HTMLElement>('.sheet')!
  const lower = raise(card, { close: () => own.close('cancelled'), focus: card })
  panel = own
  try {
    preview.draw()
  } catch (error) {
    // The caller learns of this through onClose and the rejected open, not through onError.
    own.close('error')
    throw error
  }
  return own
}

const changes: Readonly<Record<string, (state: PhotoState) => unknown>> = {
  // Goes 0, 90, 180, 270 and back to 0.
  rotate: (state) => Object.assign(state, { rotation: (state.rotation + 90) % 360 }),
  circle: (state) => Object.assign(state, { circleCrop: !state.circleCrop }),
  border: ({ border }) => Object.assign(border, { enabled: !border.enabled }),
  // A fresh copy again, else the next press on Border would write to the frozen default.
  reset: (state) => Object.assign(state, structuredClone(DEFAULT_STATE)),
}

/** The photo as it is now, drawn anew once a frame at most. */
function previewIn(element: HTMLElement, photo: HTMLImageElement, state: PhotoState) {
  let side = PREVIEW_MAX
  let frameAsked = 0
  const draw = () => {
    // Cleared before drawing, so that a drawing that throws doesn't keep later changes from asking
    // for a frame.
    frameAsked = 0
    const drawn = renderToCanvas(photo, state, PREVIEW_MAX)
    const border = state.border.enabled ? 2 * state.border.width : 0
    // For 6000 × 4000 with a border of 12, the canvas is 1048 wide, and 1048 − 24 gives 1024.
    side = Math.max(drawn.width, drawn.height) - border
    drawn.setAttribute('role', 'img')
    drawn.setAttribute('aria-label', 'The photo with your changes')
    element.querySelector('.photo-preview')!.replaceChildren(drawn)
  }
  return {
    draw,
    /** Its longer side, without the border. */
    side: () => side,
    stop: () => cancelAnimationFrame(frameAsked),
    follow() {
      // Sliders are set from the state as well, which is how Reset moves them back.
      for (const { field, unit } of sliders) showValue(element, field, state[field], unit)
      const pressed = { circle: state.circleCrop, border: state.border.enabled }
      for (const [button, isOn] of Object.entries(pressed)) {
        element.querySelector(`[data-photo="${button}"]`)?.setAttribute('aria-pressed', String(isOn))
      }
      // Further changes before the frame comes ask for nothing new: the drawing reads the state as
      // it is by then.
      frameAsked ||= requestAnimationFrame(() => guard('Drawing a photo', draw, undefined))
    },
  }
}

function showValue(element: HTMLElement, field: string, value: number, unit: string): void {
  const slider = element.querySelector<HTMLInputElement>(`input[name="${field}"]`)!
  setSlider(slider, value)
  slider.parentElement!.querySelector('output')!.textContent = `${value}${unit}`
}

function frame() {
  return html`<section class="sheet wide" role="dialog" aria-modal="true" aria-labelledby="photoEditorTitle" tabindex="-1">
    <div class="sheet-head">
      <h2 id="photoEditorTitle" class="dialog-title">Edit photo</h2>
    </div>
    <div class="sheet-body">
      <div class="photo-preview"></div>
      <div class="photo-controls">
        ${sliders.map(({ field, label, most, unit }) => {
          const value = DEFAULT_STATE[field]
          return html`<label class="photo-slider"><span>${label}</span><input type="range" class="slider" name="${field}" min="0" max="${most}" step="1" value="${value}" style="--p: ${(100 * value) / most}%"><output>${value}${unit}</output></label>`
        })}
        <div class="chips">
          <button type="button" class="chip" data-photo="rotate">Rotate 90°</button>
          <button type="button" class="chip" data-photo="circle" aria-pressed="false">Circle crop</button>
          <button type="button" class="chip" data-photo="border" aria-pressed="false">Border</button>
          <button type="button" class="chip" data-photo="reset">Reset</button>
        </div>
        <div class="dialog-buttons">
          <button type="button" class="button" data-photo="cancel">Cancel</button>
          <button type="button" class="button primary" data-photo="save">Save</button>
        </div>
      </div>
    </div>
  </section>`
}

/** What was blurred in the preview has to be as hard to make out in the larger picture. */
async function pictureOf(
  photo: HTMLImageElement,
  state: PhotoState,
  shownSide: number,
  name = 'photo.png',
): Promise<EditedPhoto> {
  // A small photo isn't enlarged, so its own longer side counts where that is below the limit.
  const longest = Math.min(EXPORT_MAX, Math.max(photo.naturalWidth, photo.naturalHeight))
  // Blur is in pixels of the drawn picture: if the export is four times as long as the preview, 3
  // px become 12. The drawing is done before the first wait, so later slider moves don't reach it.
  const drawn = renderToCanvas(photo, { ...state, blur: (state.blur * longest) / shownSide }, EXPORT_MAX)
  const blob = await new Promise<Blob | null>((done) => drawn.toBlob(done, 'image/png'))
  if (!blob) throw new Error('the edited photo could not be written')
  if (!blob.size) throw new Error('the edited photo came back empty')
  return { type: 'image', mime: 'image/png', blob, filename: editedName(name), source: 'photoedit40' }
}

/**
 * Takes off one ending of up to five letters or digits, then cuts to 80 characters: "a.tar.gz"
 * becomes "a.tar-edited.png". A name that was nothing but an ending becomes "photo".
 */
export function editedName(name: string): string {
  return `${(name.replace(/\.[a-z\d]{1,5}$/i, '') || 'photo').slice(0, 80)}-edited.png`
}
