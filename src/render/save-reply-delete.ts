/*
 * Adds saving, replying, deleting and annotating to the menu of the preview sheet, and zoom and a
 * context menu to its body. `bindViewer105` has to run for each opened file: it creates buttons
 * that are missing, then sets labels and visibility from the current `filePreview`. The actions
 * read `filePreview` only when they are pressed, and those that wait keep it in a constant, since
 * the sheet may show something else afterwards. Saving and annotating get their bytes through
 * `bytesToKeep`, while both ways to delete end in `deleteFile105`.
 */
import { setReply105 } from '#chats/messages/reply-to-message'
import { focusComposer } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { repaint } from '#core/shows'
import { openChat } from '#core/state'
import { save } from '#core/storage'
import { asFile, downloadBlob } from '#files/downloads'
import { type IconName, icon } from '#kit/icons'
import { html, paint } from '#kit/markup'
import { closeMenu, openMenu } from '#kit/menus'
import { byId, findId, onPress } from '#kit/page'
import { sayFor, setLabel } from '#kit/say-for'
import { canShareFile } from '#kit/share-sheet'
import { deleteGate105 } from '#render/delete-gate'
import { closeFileSheet } from '#render/file-preview'
import { bytesOf, nameOf } from '#render/preview-actions'
import { type FilePreview, filePreview, itemOf } from '#render/preview-state'
import { bindZoom, type Zoom } from '#render/zoom'

// What the preview sheet offers beyond showing a file: keeping it, answering it, and looking closer.

const briefly = 1600

interface Item {
  id: string
  icon: IconName
  label(): string
  /** Whether there is anything for it to do. */
  fits(preview: FilePreview): unknown
  act(button: HTMLElement): unknown
}

const items: Item[] = [
  { id: 'fileSaveBtn105', icon: 'get-app', label: saveLabel105, fits: () => true, act: saveFile105 },
  {
    id: 'fileReplyBtn105',
    icon: 'reply',
    label: () => 'Reply',
    // Without a message there is nothing to reply to, and the button is hidden.
    fits: ({ msg }) => msg,
    act: replyToFile105,
  },
  { id: 'fileDeleteBtn105', icon: 'delete', label: () => 'Delete', fits: attachmentOf, act: deleteFile105 },
  {
    id: 'fileAnnotateBtn105',
    icon: 'edit',
    label: () => 'Annotate',
    // Tests the file itself and not an entry, so "photos.zip" isn't offered for annotation by its
    // name.
    fits: (preview) => isImage105(preview.name, preview.blob),
    act: annotateFile105,
  },
]

/**
 * The body that zoom was last bound to, kept to tell whether the page has a new one.
 */
let zoom: { body: HTMLElement; view: Zoom } | undefined

/** For a file that has just been opened: its menu, and its picture in the usual size. */
export function bindViewer105(): void {
  const menu = findId('fileMenu')
  const body = findId('fileSheetBody')
  if (!filePreview || !menu || !body) return
  for (const item of items) {
    // A button that is there already is used again, so opening a second file adds neither a double
    // nor a second click listener.
    const button = findId(item.id) ?? addItem(menu, item)
    setLabel(button, item.label())
    button.hidden = !item.fits(filePreview)
  }
  // Zoom, context menu and observer are bound once for each body element; binding them again for
  // every file would make one tap count several times.
  if (zoom?.body !== body) {
    const view: Zoom = bindZoom(body, {
      picture: () => shownIn(body),
      close: closeFileSheet,
      // A second tap switches between two sizes: from 1 to 2, and from anything above 1, say 1.5,
      // back to 1.
      tap: ({ isSecond }) => isSecond && view.enlarge(view.factor > 1 ? 1 : 2),
    })
    zoom = { body, view }
    bindContextMenu(body)
    // Whatever comes next into the sheet has a size of its own.
    new MutationObserver(() => zoom?.view.reset()).observe(body, { childList: true })
  }
  zoom.view.reset()
}

function addItem(menu: HTMLElement, item: Item): HTMLElement {
  const button = document.createElement('button')
  Object.assign(button, { id: item.id, type: 'button', className: 'file-menu-item', role: 'menuitem' })
  paint(button, icon(item.icon))
  button.addEventListener('click', () => void item.act(button))
  menu.append(button)
  return button
}

function shownIn(body: HTMLElement): HTMLElement {
  // Without a picture, the first direct child other than the way back is zoomed, so that this
  // button keeps its size. An empty sheet gives the body itself.
  return body.querySelector('img') ?? body.querySelector<HTMLElement>(':scope > :not(.viewer-back)') ?? body
}

export function isImage105(name: string, blob?: Blob | null): boolean {
  // Either sign is enough: "IMG_1" with the type image/heic counts by its type, and "a.PNG" counts
  // by its name even without a blob.
  return /\.(?:png|jpe?g|gif|webp|svg)$/i.test(name) || /^image\//.test(blob?.type ?? '')
}

export function saveLabel105(): string {
  const item = filePreview && itemOf(filePreview)
  return item && isImage105(item.name, item.blob) ? 'Save to Photos' : 'Save'
}

/** The device's share sheet leads to its photos; where it has none, or the user turns away from it, the file is saved. */
export async function saveFile105(button?: HTMLElement): Promise<void> {
  // Held from here on, because `filePreview` can change during the waits below.
  const preview = filePreview
  if (!preview) return
  const name = nameOf(itemOf(preview))
  const blob = await bytesToKeep(preview)
  if (!blob) return tell(button, 'Nothing to save')
  const file = asFile(blob, name)
  if (canShareFile(file)) {
    // A rejected share becomes false instead of an error, and the download below takes over.
    const isShared = await navigator.share({ files: [file] }).then(
      () => true,
      () => false,
    )
    if (isShared) return
  }
  const { ok } = await downloadBlob(blob, name)
  tell(button, ok ? 'Saved' : 'Failed — retry')
}

function tell(button: HTMLElement | undefined, words: string): void {
  if (button) sayFor(button, words, briefly)
}

async function bytesToKeep(preview: FilePreview): Promise<Blob | null> {
  const held = await bytesOf(preview, itemOf(preview))
  // The address is asked only when no bytes could be had otherwise.
  if (held || !preview.url) return held
  try {
    const answer = await fetch(preview.url)
    // The body of an error answer is not the file, so it counts as nothing.
    return answer.ok ? await answer.blob() : null
  } catch {
    return null
  }
}

export function replyToFile105(): void {
  // Taken before the sheet is closed, since `filePreview` is null afterwards.
  const message = filePreview?.msg
  if (!message) return
  closeFileSheet()
  setReply105(openChat()?.id ?? '', message.id20 || message.id || '')
  focusComposer()
}

/** What the file is on its message. A file of an archive is nothing by itself there. */
function attachmentOf({ msg, entry, file, name }: FilePreview): NonNullable<Message['files']>[number] | undefined {
  if (entry) return undefined
  // The very same object comes first, because two files of a message can share a name. By name
  // alone, the first match is taken.
  return msg?.files?.find((one) => one === file) ?? msg?.files?.find((one) => one?.name === name)
}

export async function deleteFile105(): Promise<void> {
  const preview = filePreview
  const message = preview?.msg
  const chat = openChat()
  if (!preview || !message?.files || !chat) return
  // Looked up before the question, so that the answer applies to the file that was open when
  // Delete was pressed.
  const attachment = attachmentOf(preview)
  const mayGo = await guard('Asking before a file is deleted', async () => deleteGate105(chat, message), true)
  if (mayGo === false) return
  if (attachment) {
    // Empty places in the list are dropped along with the attachment.
    message.files = message.files.filter((one) => one && one !== attachment)
    save()
  }
  closeFileSheet()
  repaint()
}

async function annotateFile105(): Promise<void> {
  const preview = filePreview
  const chat = openChat()
  // The bytes are fetched while the sheet is still open; without any, it stays open and nothing
  // happens.
  const blob = preview && (await bytesToKeep(preview))
  if (!blob || !chat) return
  closeFileSheet()
  const image = { blob, name: preview.name }
  await guard('Opening the photo editor', async () => late.editByHand?.(chat, image), undefined)
}

function bindContextMenu(body: HTMLElement): void {
  body.addEventListener('contextmenu', (event) => {
    // For selected text, the browser's own menu has the better offers.
    if (window.getSelection()?.isCollapsed === false) return
    // The browser's menu is held back only after the test for selected text, or neither menu would
    // appear there.
    event.preventDefault()
    closeMenu()
    const menu = document.createElement('div')
    Object.assign(menu, { id: 'viewerCtx105', className: 'menu viewer-ctx105', role: 'menu', ariaLabel: 'File' })
    // Asked at each opening, since this listener outlives the file that was shown when it was
    // bound.
    const canDelete = filePreview && attachmentOf(filePreview)
    paint(
      menu,
      html`<button type="button" role="menuitem" data-ctx105="download">${icon('download')} Download</button>${
        canDelete &&
        html`<button type="button" role="menuitem" class="danger" data-ctx105="delete">${icon('delete')} Delete</button>`
      }`,
    )
    onPress(menu, {
      'data-ctx105': (choice) => {
        closeMenu()
        // Presses the sheet's own button, so both ways to download do the same.
        if (choice === 'download') byId('fileDownloadBtn').click()
        else void deleteFile105()
      },
    })
    document.body.append(menu)
    // The menu is built anew each time, so its element is removed when it closes.
    openMenu(menu, { x: event.clientX, y: event.clientY }, () => menu.remove())
  })
}
