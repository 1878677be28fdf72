/*
 * Draws the panel in which files are chosen for one media role, and answers its presses and its
 * file field. The state lives in composer.panel: the role, the shelf shown, the staged ids and
 * whether work is under way. Pressing a tile changes only the staged ids, and apply then writes
 * them to the current surface. Three ways attach without that extra press: a tile or an upload for
 * a role with room for one file, and a run taken from the gallery. Uploads and imports take time,
 * so they hold on to the panel they began with.
 */
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { offerUndo } from '#kit/undo'
import { inQuotes } from '#rules/text'
import {
  capOf,
  genApplyRole135,
  genAttachRecord135,
  genLibrary135,
  genLibraryFind135,
  genLibraryRefresh135,
  genMediaFor135,
} from '#studio/attached-media'
import { findModel } from '#studio/find-model'
import { genGalleryItems137 } from '#studio/gallery/slots'
import {
  defaultRole134,
  GEN_ROLE_KINDS134,
  roleAccept134,
  roleLabel134,
  roleNoun135,
  rolesOf135,
} from '#studio/media-roles'
import { genFileName137, smallCopy } from '#studio/save-file'
import { composer, genShowBanner133, openPanel } from '#studio/studio-state'
import type { GalleryItem, MediaKind, MediaRole } from '#studio/types'
import { removeUpload135, uploadMedia135 } from '#studio/uploads'
import { genMediaEntries135, genPickedModel133, genSurface133 } from '#studio/what-is-chosen'

/**
 * Null whenever another kind of panel, or none, is open. The handlers that begin with this check
 * then do nothing.
 */
const assets = () => (composer.panel?.kind === 'assets' ? composer.panel : null)
const attached = (role: MediaRole) => genMediaFor135(genSurface133(), role).map(({ recordId }) => recordId)
/**
 * Looks at both surfaces, not just the current one, so an upload that is attached for video counts
 * as in use while images are being made.
 */
const isAttached = (id: string) =>
  (['image', 'video'] as const).some((surface) => genMediaEntries135(surface).some(({ recordId }) => recordId === id))
const uploadsOf = (kind: MediaKind) => genLibrary135().filter((record) => record.kind === kind)
/**
 * Items without a url are left out, since they could be neither shown nor fetched for import.
 */
const runsOf = (kind: MediaKind) => genGalleryItems137().filter((item) => item.kind === kind && item.url)

/**
 * A role that the model doesn't declare gives way to the model's default role, then to its first.
 * Asking for the role already open closes the panel, so the same press opens and shuts it. A model
 * without roles opens nothing.
 */
export function genOpenAssets135(wanted?: string): void {
  const model = findModel(genPickedModel133())
  const roles = rolesOf135(model)
  const role = roles.find((one) => one === wanted) ?? (defaultRole134(model) || roles[0])
  if (!role) return
  if (assets()?.role === role) {
    openPanel(null)
    return
  }
  // Uploads come first. Generations open only when there is no upload of the role's kind and the
  // gallery holds something.
  const shelf = uploadsOf(GEN_ROLE_KINDS134[role]).length === 0 && genGalleryItems137().length > 0
  openPanel({
    kind: 'assets',
    role,
    shelf: shelf ? 'generations' : 'uploads',
    staged: attached(role),
    isBusy: false,
  })
  // Not awaited: the panel opens at once with the library as it is now known, and the refresh
  // follows.
  void genLibraryRefresh135()
}

/**
 * Leaves a panel of another kind open.
 */
export function genCloseAssets135(): void {
  if (assets()) openPanel(null)
}

/**
 * Shown below the tiles when the chosen shelf has none of the role's kind.
 */
const emptyTexts: Readonly<Record<'uploads' | 'generations', (kind: MediaKind) => string>> = {
  generations: (kind) =>
    kind === 'audio'
      ? 'Runs never return audio. Attach an audio track from this device instead — it lands on the Uploads shelf.'
      : `No finished ${kind} runs yet. Generate something first, then pick it from here.`,
  uploads: (kind) =>
    ({
      audio: 'No audio uploads yet. Upload an audio track from this device — it lands here.',
      video: 'No video uploads yet. Upload a clip from this device — it lands here.',
      image: 'No uploads yet. Upload an image from this device — it lands here.',
    })[kind],
}

/** The shelf from which a role gets its files. */
export function assetsPanel(): Markup | null {
  const panel = assets()
  if (!panel) return null
  const { role, shelf, staged, isBusy } = panel
  const surface = genSurface133()
  const kind = GEN_ROLE_KINDS134[role]
  const roles = rolesOf135(findModel(genPickedModel133()))
  const cap = capOf(surface, role)
  const isFull = staged.length >= cap
  const [uploads, runs] = [uploadsOf(kind), runsOf(kind)]
  // A full role with room for one still accepts a choice, because the new file replaces the old.
  // With a cap of 1 and 1 staged this is true; with a cap of 3 and 3 staged it is false, and the
  // tiles that aren't staged are disabled. Staged tiles stay pressable, so that one can be let go.
  const hasRoom = !isFull || cap === 1
  const uploading = hasRoom ? `Upload ${kind === 'video' ? 'a' : 'an'} ${kind} file` : `${roleLabel134(role)} is full`
  const tab = (name: 'uploads' | 'generations', label: string, count: number) =>
    html`<button type="button" role="tab" aria-selected="${String(shelf === name)}" tabindex="${shelf === name ? 0 : -1}" data-press="shelf" data-id="${name}">${label} (${count})</button>`
  const tiles =
    shelf === 'uploads'
      ? uploads.map(({ id, name, url }) => {
          const isStaged = staged.includes(id)
          const tile = html`<button type="button" class="asset" aria-pressed="${String(isStaged)}" ${!isStaged && !hasRoom && html`disabled`} data-press="stage" data-id="${id}">${picture(kind, url)}<span>${name || 'file'}</span></button>`
          // Only a file that is neither staged here nor attached on either surface gets a button
          // to remove it, so nothing in use can be deleted from this panel.
          const isInUse = isStaged || isAttached(id)
          return html`<span class="asset-place" data-key="${id}">${tile}${!isInUse && html`<button type="button" class="icon-button" data-press="removeUpload" data-id="${id}" aria-label="Remove ${name || 'file'} from this device">${icon('close')}</button>`}</span>`
        })
      : runs.map(
          (item) =>
            html`<button type="button" class="asset" ${isBusy && html`disabled`} data-press="importRun" data-id="${item.id}" aria-label="Use run — ${item.prompt.slice(0, 48) || 'run'}">${still(item)}<span>${item.prompt.slice(0, 48) || 'run'}</span></button>`,
        )
  return html`<section class="studio-panel" aria-label="Add input">
    ${
      roles.length > 1 &&
      html`<div class="studio-choices">${roles.map((one) => html`<button type="button" aria-pressed="${String(one === role)}" data-press="role" data-id="${one}">${roleLabel134(one)} ${attached(one).length}/${capOf(surface, one)}</button>`)}</div>`
    }
    <div class="gallery-scopes" role="tablist" aria-label="Library">${tab('uploads', 'Uploads', uploads.length)}${tab('generations', 'Generations', runs.length)}</div>
    <div class="assets">
      ${
        shelf === 'uploads' &&
        html`<label class="asset upload">${icon('add')}<span>${isBusy ? 'Uploading…' : 'Upload'}</span><input type="file" name="assetFiles" aria-label="${uploading}" title="${uploading}" accept="${roleAccept134(role)}" ${cap > 1 && html`multiple`} ${(isBusy || !hasRoom) && html`disabled`} /></label>`
      }
      ${tiles}
    </div>
    ${tiles.length === 0 && html`<p class="setting-note">${emptyTexts[shelf](kind)}</p>`}
    <p class="studio-row"><span>${staged.length} of ${cap} ${roleNoun135(role, staged.length)}</span>
      <button type="button" class="button" data-press="applyAssets">${genAssetsApplyLabel135()}</button>
      <button type="button" class="icon-button" data-press="closeAssets" title="Close" aria-label="Close">${icon('close')}</button></p>
  </section>`
}

/** Of a video only the beginning is loaded. */
const still = ({ kind, url }: GalleryItem) =>
  kind === 'video'
    ? html`<video muted playsinline preload="metadata" src="${url}"></video>`
    : picture(kind, smallCopy(url))

/**
 * Only images with a url get a preview. Audio, and videos on the Uploads shelf, show a plain sign
 * instead.
 */
const picture = (kind: MediaKind, url: string) =>
  kind === 'image' && url ? html`<img src="${url}" alt="" loading="lazy" />` : html`<span aria-hidden="true">▣</span>`

/**
 * Compares the staged ids with those attached now. With a and b attached and b and c staged, one
 * is added and one dropped, which reads as "Replace"; with only b staged it is "Remove 1" and the
 * noun. "Done" means that applying would change nothing.
 */
export function genAssetsApplyLabel135(): string {
  const panel = assets()
  if (!panel) return 'Done'
  const before = attached(panel.role)
  const added = panel.staged.filter((id) => !before.includes(id)).length
  const dropped = before.filter((id) => !panel.staged.includes(id)).length
  if (added > 0 && dropped > 0) return `Replace ${roleNoun135(panel.role, 2)}`
  if (added > 0) return `Add ${added} ${roleNoun135(panel.role, added)}`
  return dropped > 0 ? `Remove ${dropped} ${roleNoun135(panel.role, dropped)}` : 'Done'
}

/** With room for one file, a press is enough. */
function stage(id: string): void {
  const panel = assets()
  if (!panel) return
  const { role, staged } = panel
  const cap = capOf(genSurface133(), role)
  // Pressing a staged file lets it go. This comes before the test for a single place, so letting
  // go of the only file doesn't apply anything yet. The list is replaced by a new one, not changed
  // in place.
  if (staged.includes(id)) panel.staged = staged.filter((one) => one !== id)
  else if (cap === 1) {
    // The new id takes the place of whatever was staged, and apply attaches it and closes the
    // panel.
    panel.staged = [id]
    apply()
  } else if (staged.length < cap) panel.staged = [...staged, id]
}

/**
 * Hands the whole staged list to the role, so files that were let go are detached along with new
 * ones being attached. The panel is kept in a variable because its role is still needed after
 * closing.
 */
function apply(): void {
  const panel = assets()
  if (!panel) return
  const surface = genSurface133()
  genApplyRole135(surface, panel.role, panel.staged)
  openPanel(null)
  // After the first frame comes the last.
  if (panel.role === 'start' && genMediaFor135(surface, 'end').length < capOf(surface, 'end')) genOpenAssets135('end')
}

export const fullText = (role: MediaRole, cap: number): string =>
  `${roleLabel134(role)} holds up to ${cap} — the rest were not added.`

/** Takes files in, one after another, and hands each over. */
export async function takeFiles(role: MediaRole, files: readonly File[], room: number, take: (id: string) => void) {
  // The banner names the role's full cap, while the room passed in may be smaller. With room for 2
  // and 3 files given, the first 2 are uploaded and the third is left out.
  if (files.length > room) genShowBanner133(fullText(role, capOf(genSurface133(), role)), 'error')
  for (const file of files.slice(0, room)) {
    // Each upload is finished before the next begins. One that is refused shows its error, and the
    // loop goes on with the rest.
    const taken = await uploadMedia135(file, role)
    if (!taken.ok) genShowBanner133(taken.error, 'error')
    else {
      // The library is refreshed before the id is handed over, so that the new record can be found
      // by whatever take does with it.
      await genLibraryRefresh135()
      take(taken.record.id)
    }
  }
}

async function remove(id: string): Promise<void> {
  // Read before the removal, while the record is still in the library; the undo notice needs the
  // name afterwards.
  const name = genLibraryFind135(id)?.name ?? 'file'
  // What comes back is the function that restores the upload. Undo calls it and then refreshes the
  // library again, so the tile returns.
  const bringBack = await removeUpload135(id)
  await genLibraryRefresh135()
  offerUndo(`Removed ${inQuotes(name)}`, async () => {
    await bringBack()
    await genLibraryRefresh135()
  })
}

async function upload(files: readonly File[]): Promise<void> {
  const panel = assets()
  if (!panel || files.length === 0) return
  panel.isBusy = true
  const cap = capOf(genSurface133(), panel.role)
  // A single place takes one file even when filled, since the new one replaces the old. Otherwise
  // the room is what the staged files leave: a cap of 9 with 7 staged gives 2.
  await takeFiles(panel.role, files, cap === 1 ? 1 : cap - panel.staged.length, (id) => {
    // The user may have closed the panel or gone to another role during the upload. The file then
    // stays in the library but isn't staged or attached.
    if (assets() !== panel) return
    if (cap === 1) {
      // Whoever came with a file of their own has what they came for, and isn't asked for the last frame.
      genApplyRole135(genSurface133(), panel.role, [id])
      openPanel(null)
    } else if (!panel.staged.includes(id)) stage(id)
  })
  panel.isBusy = false
}

/** A result becomes a file of one's own, and is attached at once. */
async function importRun(id: string): Promise<void> {
  const panel = assets()
  const item = genGalleryItems137().find((one) => one.id === id)
  // A run without a url has nothing to fetch.
  if (!panel || !item?.url) return
  panel.isBusy = true
  // Null means that the result couldn't be read, and no upload is tried. That is reported apart
  // from an upload that was tried and refused, because only the first can be helped by saving the
  // file from the gallery.
  const file = await fileOf(item)
  const taken = file && (await uploadMedia135(file, panel.role))
  panel.isBusy = false
  if (!taken) {
    const text =
      'That run could not be read from the platform. Open it in the gallery to save it from the browser instead.'
    return genShowBanner133(text, 'error')
  }
  if (!taken.ok) return genShowBanner133(taken.error || 'That run could not be added to the library.', 'error')
  await genLibraryRefresh135()
  const surface = genSurface133()
  // After attaching, the staged ids are read anew from the role, so the new file shows as chosen
  // and the apply button counts from the present state. If nothing was attached, the banner
  // appears only when the role is full.
  if (genAttachRecord135(surface, panel.role, taken.record.id)) panel.staged = attached(panel.role)
  else if (attached(panel.role).length >= capOf(surface, panel.role)) {
    genShowBanner133(fullText(panel.role, capOf(surface, panel.role)), 'error')
  }
}

/**
 * Fetches a result and wraps it as a file that can be uploaded. An answer with an error status, a
 * network failure, a refused cross-origin request and a wait of more than 60 seconds all give
 * null.
 */
async function fileOf(item: GalleryItem): Promise<File | null> {
  try {
    const answer = await fetch(item.url, { mode: 'cors', signal: AbortSignal.timeout(60_000) })
    const blob = answer.ok ? await answer.blob() : null
    // When the answer names no type, one is assumed from the item's kind.
    const type = blob?.type || (item.kind === 'video' ? 'video/mp4' : 'image/png')
    return blob && new File([blob], genFileName137(item, 0), { type })
  } catch {
    return null
  }
}

export const assetPresses = {
  assets: (role: string) => genOpenAssets135(role),
  // The same call as for opening, so pressing the role that is already shown closes the panel.
  role: (role: string) => genOpenAssets135(role),
  shelf(name: string) {
    const panel = assets()
    // The name comes from the data-id of a tab, which is "uploads" or "generations"; the cast only
    // satisfies the type.
    if (panel) panel.shelf = name as 'uploads'
  },
  stage,
  applyAssets: apply,
  closeAssets: () => openPanel(null),
  importRun,
  removeUpload: remove,
}

export const assetChanges = {
  assetFiles: (_: string, field: HTMLElement) => {
    // The files are copied into an array first, because clearing the field on the next line also
    // empties its own list. Clearing it lets the same file be chosen twice in a row and still
    // count as a change.
    const files = [...((field as HTMLInputElement).files ?? [])]
    ;(field as HTMLInputElement).value = ''
    return upload(files)
  },
}
