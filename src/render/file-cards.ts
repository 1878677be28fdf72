/*
 * Builds the markup for files in the chat: cards for files made for the user, cards for pasted
 * links, an icon for a waiting file, and what stands in for a picture that failed to load. A made
 * file's message goes through fileCardHtml76, which settles the file's state first, then whether
 * its bytes can still be had, and hands fileCard the words, address and button that fit. The cards
 * come back as markup for the caller to place; imgFallback68 is the exception and changes the page
 * itself.
 */
import { isFileMissing } from '#chats/messages/pdf-links'
import { type ChatsSays, chatsSays } from '#chats/says'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { blobRegistry } from '#files/blobs'
import { fmtBytes } from '#files/byte-size'
import { type IconName, icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import { safeHref } from '#render/links'

export type FileKind = 'pdf' | 'zip' | 'file'

/**
 * The first three entries of each row are names of message fields, so one function can read
 * whichever set belongs to the kind. `as const` keeps them literal, which lets the lookups on the
 * message be type-checked.
 */
const kinds = {
  pdf: {
    address: 'pdfBlobUrl',
    name: 'pdfName',
    size: 'pdfSize',
    usual: 'document.pdf',
    icon: 'pdf',
  },
  zip: {
    address: 'zipBlobUrl',
    name: 'zipName',
    size: 'zipSize',
    usual: 'archive.zip',
    icon: 'archive',
  },
  file: { address: 'fileBlobUrl', name: 'fileName', size: 'fileSize', usual: 'file', icon: 'file' },
} as const

const types = [
  [/\.docx$/i, 'word'],
  [/\.pptx$/i, 'slides'],
  [/\.xlsx$/i, 'sheet'],
  [/\.pdf$/i, 'pdf'],
] as const

/** The card of a file that was made for the user. Null when the message has none of that kind. */
export function fileCardHtml76(message: Message, kind: FileKind, chat?: Chat): Markup | null {
  const words = chatsSays(chat, message)
  const fields = kinds[kind]
  const [address, size, known] = [message[fields.address], message[fields.size], message[fields.name]]
  const card = { kind, icon: fields.icon, name: known || fields.usual, words }
  const { fileState76: state, textArtifact159: text } = message
  // The state is looked at before the address, so a file being written or one that failed gets its
  // own card even if an address or name is already set.
  if (state === 'writing') return fileCard({ ...card, about: words('button.creating'), download: 'waits' })
  if (state === 'failed') return fileCard({ ...card, about: words('button.notCreated'), download: 'waits' })

  // A blob address counts as lost once the registry no longer holds it, and a missing address
  // counts as lost when a name remains. Any other address, such as an https one, is taken as it
  // is.
  const isLost = address ? address.startsWith('blob:') && !blobRegistry.has(address) : Boolean(known)
  if (isLost && isFileMissing(message) && message.bareText && /\.(?:pdf|docx|pptx|xlsx)$/i.test(card.name)) {
    // The empty address makes the card open on a press while no data-url is written, since there
    // are no held bytes to point to.
    return fileCard({ ...card, about: words('button.madeAgain'), address: '', download: 'ready' })
  }
  if (isLost) return fileCard({ ...card, about: whereItWent(message, kind, words) })
  // Neither address nor name: the message has no file of this kind.
  if (!address) return null

  // The ending of the name goes before the kind: "report.docx" of kind file gives
  // button.kinds.word, while "notes.txt" matches no ending and gives button.kinds.file.
  const type = words(`button.kinds.${types.find(([ending]) => ending.test(card.name))?.[1] ?? kind}`)
  // A missing or zero size is filtered out, so the type then stands alone without a dangling dot.
  const about = [type, size && fmtBytes(size)].filter(Boolean).join(' · ')
  // Of a page it would show the code.
  const canBePdf = kind === 'file' && Boolean(text?.text) && !/^html?$/i.test(text!.ext)
  return fileCard({ ...card, about, address, download: 'ready', canBePdf })
}

interface FileCard {
  kind: FileKind
  icon: IconName
  name: string
  about: string
  /** With one, even an empty one, a press on the card opens the file. */
  address?: string
  /**
   * `ready` gives a live button, `waits` a disabled one, and leaving it out gives none.
   */
  download?: 'ready' | 'waits'
  canBePdf?: boolean
  words?: ChatsSays
}

/** Also for files that have no message of their own. */
export function fileCard({
  kind,
  icon: sign,
  name,
  about,
  address,
  download,
  canBePdf,
  words = chatsSays(''),
}: FileCard): Markup {
  const save = words('button.download')
  const main = html`<span class="file-card-name">${name}</span><span class="file-card-sub">${about}</span>${
    canBePdf && html`<span class="file-card-sub">${words('button.pdfOfText')}</span>`
  }`
  // Compared with undefined, not by truth, because an empty address must still give a card that
  // opens. The data-url below is written for a non-empty one alone.
  const opens = address !== undefined
  const attributes = html`${opens && html` data-name="${name}"`}${address && html` data-url="${address}"`}`
  return html`<div class="file-card" data-filecard data-kind="${kind}"${attributes}><span class="file-card-icon" >${icon(sign)}</span>${
    opens
      ? html`<button type="button" class="file-card-main">${main}</button>`
      : html`<div class="file-card-main">${main}</div>`
  }${
    download === 'waits' && html`<button type="button" class="button file-card-dl76" disabled>${save}</button>`
  }${download === 'ready' && html`<button type="button" class="button file-card-dl76" data-dl76>${save}</button>`}${
    canBePdf && html`<button type="button" class="button quiet" data-save-pdf159>${words('button.asPdf')}</button>`
  }</div>`
}

/**
 * Words the reason a card has no bytes: a kept file is elsewhere or comes back, and one that
 * wasn't kept is dated if the message has a usable time.
 */
function whereItWent(message: Message, kind: FileKind, words: ChatsSays): string {
  const { ts, pdfStoreId76, changedFile } = message
  const isKept = kind === 'pdf' ? pdfStoreId76 : changedFile
  if (isKept && isFileMissing(message)) return words('button.elsewhere')
  if (isKept) return words('button.comesBack')
  // A time of 0 or none becomes an invalid date, which the next line catches; otherwise the card
  // would name a day in 1970.
  const day = new Date(ts || Number.NaN)
  if (Number.isNaN(day.getTime())) return words('button.gone')
  const date = day.toLocaleDateString(words.tongue === 'en' ? 'en-GB' : words.tongue, {
    day: 'numeric',
    month: 'short',
    year: 'numeric',
  })
  return words('button.madeOn', { date })
}

/** What a pasted link leads to. */
export function previewCardHtml159(preview?: Message['preview159'] | null): Markup | null {
  const { url, title = '', description = '' } = preview ?? {}
  if (!url) return null
  // `new URL` throws on what it can't parse, hence the question first. Without a host the title
  // falls back to the address itself.
  const host = URL.canParse(url) ? new URL(url).hostname : ''
  const inner = html`<span class="preview-title">${title.trim() || host || url}</span>${
    description.trim() && html`<span class="preview-text">${description.trim()}</span>`
  }${host && html`<span class="preview-host">${host}</span>`}`
  const href = safeHref(url)
  // An address that safeHref turns down still gets its card, but as plain text without a link.
  if (!href) return html`<div class="preview-card159">${inner}</div>`
  return html`<a class="preview-card159" href="${href}" target="_blank" rel="noopener noreferrer" dir="auto">${inner}</a>`
}

/** Of a file that waits in the composer: a picture, or a page with text. */
export function previewIcon76({ dataUrl }: { dataUrl?: string | null }): Markup {
  return html`<span class="preview-icon76">${icon(dataUrl ? 'image' : 'pdf')}</span>`
}

/** Says in place of a picture that it could not be loaded, and takes away the buttons that would lead nowhere. */
export function imgFallback68(picture: HTMLImageElement): void {
  // A picture that has already left the page has no place to be replaced in.
  if (!picture.isConnected) return
  const actions = picture.closest('.img-card')?.querySelector<HTMLElement>('.img-actions')
  if (actions) actions.hidden = true
  const place = document.createElement('div')
  place.className = 'img-fallback68'
  paint(place, html`This image could not be loaded.`)
  picture.replaceWith(place)
}

/** An address that an image element can show; null when the picture can't be had. */
export async function resolveImageDisplay76(source: string): Promise<string | null> {
  try {
    // Awaited inside the try so that a rejection also ends as null. The function may not be set on
    // `late` yet, and that gives null too.
    return (await late.getImageObjectUrl76?.(source)) || null
  } catch {
    return null
  }
}
