/*
 * Ties presses on the pictures, videos and files of a message to what they do, and looks for the
 * address of each picture that has none once its row stands. Both are registered when the module
 * is loaded. A picture that was found keeps its address in `data-full`, so a later press opens it
 * without another search. Downloads first get hold of the bytes, from memory, a packed build or
 * the network, and the answer of `downloadBlob` decides what the user is told. Functions in `late`
 * are called only if they are set.
 */
import { isFileMissing } from '#chats/messages/pdf-links'
import { addPresses, type Press, whenRowStands } from '#chats/messages/row-parts'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { downloadBlob } from '#files/downloads'
import { notify20 } from '#kit/notices'
import { sayFor } from '#kit/say-for'
import { imgFallback68, resolveImageDisplay76 } from '#render/file-cards'

// Looking at the pictures and files of a message, and taking them along.

addPresses({
  'data-image-source76': ({ element, message }) => {
    // `full` is there once `findPicture` has succeeded. A press that comes earlier has the source
    // resolved by itself.
    const { full, imageSource76 } = element.dataset
    return full ? late.openLightbox?.(full, message.imageName) : openSource(imageSource76!, message)
  },
  'data-view-source76': ({ value, message }) => openSource(value, message),
  'data-local-view40': ({ value }) => late.openLightbox?.(value),
  'data-open-shot': ({ element }) => late.openLightbox?.(element.querySelector('img')!.src),
  'data-open-sent': ({ value, element }) => late.openLightbox?.(element.querySelector('img')!.src, value),
  'data-open-stored': async ({ value }) => (await import('#memory/stored-file')).showStoredFile(value),
  'data-dl-source76': savePicture,
  'data-view-video': ({ value }) => openTab(value),
  'data-save-video': async ({ value }) => {
    // Without a saver the result is undefined, and the video opens in a tab just as after a save
    // that returned false.
    const saved = await guard('Saving a video', async () => late.genSaveFile137?.(value, 'video.mp4'), false)
    if (!saved) openTab(value)
  },
  'data-filecard': openFile,
  'data-dl76': saveFile,
  'data-save-pdf159': savePdf,
})

whenRowStands((row) => {
  const pictures = row.querySelectorAll<HTMLImageElement>('.img-card img, img[data-from]')
  for (const picture of pictures) {
    // The listener is added before an address is set, so an address that turns out not to load
    // ends in the fallback as well.
    picture.addEventListener('error', () => imgFallback68(picture))
    if (!picture.src) void findPicture(picture)
  }
  if (pictures.length > 1) formGalleries(row)
})

/** A picture without an address shows nothing, so nothing looks broken while it is looked for. */
export async function findPicture(picture: HTMLImageElement): Promise<void> {
  // The caller must pass a picture that has one of the two attributes; `data-from` serves only
  // where the other is missing.
  const source = picture.dataset.imageSource76 ?? picture.dataset.from!
  const address = await resolveImageDisplay76(source)
  if (address) {
    picture.dataset.full = address
    picture.src = address
  } else {
    imgFallback68(picture)
  }
}

async function openSource(source: string, message: Message): Promise<void> {
  const address = await resolveImageDisplay76(source)
  if (address) late.openLightbox?.(address, message.imageName)
}

/** Pictures that stand next to each other become one group. */
function formGalleries(row: HTMLElement): void {
  // All runs are collected before anything is moved, because moving a card changes its siblings.
  // With cards A and B side by side, then a paragraph, then C, the runs are [A, B] and [C], and
  // only the first becomes a gallery.
  const runs: HTMLElement[][] = []
  for (const card of row.querySelectorAll<HTMLElement>('.img-card')) {
    const run = runs.at(-1)
    if (run && card.previousElementSibling === run.at(-1)) run.push(card)
    else runs.push([card])
  }
  for (const run of runs) {
    if (run.length < 2) continue
    const gallery = document.createElement('div')
    gallery.className = 'gallery68'
    // The gallery takes its place while the first card still stands there. `append` then moves the
    // cards themselves, so their listeners stay.
    run[0]!.before(gallery)
    gallery.append(...run)
  }
}

async function savePicture({ value, element }: Press): Promise<void> {
  // If memory has no blob, the address itself is handed to `downloadBlob`.
  const blob = await guard('Taking a picture from memory', async () => late.getImageBlob76?.(value), null)
  const saved = await downloadBlob(blob ?? value, element.dataset.name || 'image.jpg')
  if (!saved?.ok) {
    element.title = 'Failed'
    sayFor(element, 'Failed', 3000)
  } else if (location.protocol !== 'https:') {
    element.title = 'Check downloads — click Keep if prompted'
  }
}

function openTab(address: string): void {
  // With `noopener` the new page can't reach this one, and `window.open` returns null even on
  // success, so the result tells nothing here.
  window.open(address, '_blank', 'noopener,noreferrer')
}

async function openFile({ element, message, chat }: Press): Promise<void> {
  const { name, url } = element.dataset
  const address = name && (url || (await remade(message, chat)))
  if (address) void late.openFilePreview?.(name, address, message, () => undefined)
}

async function remade(message: Message, chat: Chat): Promise<string | undefined> {
  // Undefined without a notice means that there was nothing to make again; after a failed attempt
  // the user has been told.
  if (!isFileMissing(message)) return undefined
  const address = await guard('Making a file once more', async () => late.remakeFile?.(message, chat), '')
  if (!address) notify20('fail', 'That file could not be made again on this device.')
  return address
}

/** The archive of a finished build is packed anew each time: only the files are kept. */
async function saveFile({ element, message, chat }: Press): Promise<void> {
  const card = element.closest<HTMLElement>('[data-filecard]')
  const { name = message.zipName ?? 'file', url } = card?.dataset ?? {}
  await once(element, async () => {
    // The order is the freshly packed build, then the address on the card, then a file made once
    // more.
    const packed = message.buildDone ? await late.buildZipBlobDurable20?.(chat.id, message) : undefined
    const isMissing = !url && isFileMissing(message)
    const blob = packed?.blob ?? (await fetchFile(url || (await remade(message, chat))))
    // `remade` gives its own notice when it fails, so a second one is not added.
    if (!blob && isMissing) return
    if (!blob) {
      // An empty reason stays an empty string here, which skips `zipFailLine75` and leads to the
      // general notice.
      const result = packed?.reason && { ok: false, reason: packed.reason }
      const reason = result && (await late.zipFailLine75({ zipResult20: result }))
      return notify20('fail', reason || 'That download is no longer available — ask me to make the file again.')
    }
    const saved = await downloadBlob(blob, name)
    if (saved?.ok) notify20('done', `Downloaded ${name}.`)
    else notify20('fail', 'The download did not start — try again.')
  })
}

/**
 * No address, an answer that is not ok and a failed request all give null, so callers have one
 * case to handle.
 */
export async function fetchFile(url?: string): Promise<Blob | null> {
  try {
    const answer = url ? await fetch(url, { mode: 'cors' }) : null
    return answer?.ok ? await answer.blob() : null
  } catch {
    return null
  }
}

async function savePdf({ element, message }: Press): Promise<void> {
  const { name, text } = message.textArtifact159 ?? {}
  if (!text || !late.makePdf) return
  await once(element, async () => {
    // Only the last ending goes: "a.b.md" becomes "a.b". A name that is nothing but an ending, as
    // ".md", leaves nothing and becomes "document".
    const title = (name ?? '').replace(/\.[^.]+$/, '') || 'document'
    const saved = await guard(
      'Making a PDF of a text',
      async () => {
        const pdf = await late.makePdf?.(title, text, [], /\.(?:md|markdown)$/i.test(name ?? ''))
        return pdf ? downloadBlob(pdf.blob, pdf.filename) : { ok: false }
      },
      { ok: false },
    )
    if (!saved?.ok) notify20('fail', 'Could not make that PDF — try again.')
  })
}

/** The button is out of use until its work has ended. */
async function once(button: HTMLElement, work: () => Promise<unknown>): Promise<void> {
  const control = button as HTMLButtonElement
  // A disabled button gets no clicks, so a second press can't start the same work twice; `finally`
  // frees it also after an early return or an error.
  control.disabled = true
  try {
    await work()
  } finally {
    control.disabled = false
  }
}
