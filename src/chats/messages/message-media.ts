/*
 * Builds the markup for what a message carries besides its words: sent files, video, pictures,
 * document cards, a link preview and a recording. The builders are handed to addPieces by name
 * when the module loads; each takes the message, some also the chat, and one that has nothing to
 * show gives no markup. Pictures known by an address go through foundPicture, which chooses
 * between a card and a line of Markdown depending on who brought the message. Labels come from
 * stepIn, so they follow the message and its chat.
 */
import type { SentFile } from '#chats/messages/message-fields'
import { addPieces } from '#chats/messages/row-parts'
import { stepIn } from '#chats/says'
import type { Chat, Message } from '#core/records'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { madeFileHere } from '#relay/made-file'
import { tileSizeFor76 } from '#render/attachment-tiles'
import { fileCardHtml76, previewCardHtml159 } from '#render/file-cards'
import { loadsByItself, safeHref } from '#render/links'
import { fmt } from '#render/markdown'
import { addressesWithin, isWorkOfReference } from '#rules/safety/reach'
import { withoutMarks } from '#rules/text'

// Files, pictures and video of a message. What it takes to show and save them stands in media-controls.ts.

const mostFound = 6

addPieces({
  files: ({ files = [] }) => {
    if (files.length === 0) return null
    // The size depends on how many files there are and reaches the tiles through --mini-size, so
    // they all share it.
    const size = tileSizeFor76(files.length, 88)
    return html`<div class="files" style="--mini-size: ${size}px">${files.map(fileTile)}</div>`
  },

  video: (message, chat) => {
    const { videoUrl } = message
    // A blob: address is taken as it is, any other has to pass safeHref. Where that gives nothing,
    // as for a javascript: address, there is neither player nor link.
    const source = videoUrl && (/^blob:/.test(videoUrl) ? videoUrl : safeHref(madeFileHere(videoUrl)))
    if (!source) return null
    const told = stepIn(message, chat)
    // With "none" the browser is asked to fetch nothing before somebody plays the video.
    const preload = loadsByItself(source, {}) ? 'metadata' : 'none'
    return html`<div class="video-card"><video controls playsinline preload="${preload}" src="${source}"></video><div class="img-actions"><a class="button quiet" href="${source}" target="_blank" rel="noopener noreferrer">${told('Open video')}</a><button type="button" class="button quiet" data-view-video="${source}">${told('View full')}</button><button type="button" class="button quiet" data-save-video="${source}">${told('Download')}</button></div></div>`
  },

  picture(message, chat) {
    const { imageUrl, imageSourceUrl, imageCaption: caption, imageName } = message
    const name = imageName || 'image.jpg'
    // imageUrl decides whether there is a picture at all, but imageSourceUrl is the address used
    // when both are set.
    return imageUrl && foundPicture(imageSourceUrl || imageUrl, { caption, name }, message, chat)
  },

  'found-pictures': (message, chat) =>
    message.imageUrls95
      ?.slice(0, mostFound)
      .flatMap(({ url, caption }) => (url ? foundPicture(url, { caption, name: 'image.jpg' }, message, chat) : [])),

  'device-picture': (message, chat) => {
    const { localImage40, madePicture } = message
    // Each field falls back by itself: a localImage40 without a name still takes the name of
    // madePicture.
    const { blobUrl = madePicture?.dataUrl, name = madePicture?.name, caption } = localImage40 ?? {}
    // The address goes straight into src and href below, so anything that isn't held in the page
    // itself is turned away here.
    if (!blobUrl || !/^(?:blob:|data:image\/)/i.test(blobUrl)) return null
    const told = stepIn(message, chat)
    return html`<div class="img-card"><img src="${blobUrl}" alt="${caption}" loading="lazy">${captionLine(caption)}<div class="img-actions"><button type="button" class="button quiet" data-local-view40="${blobUrl}">${told('View full')}</button><a class="button quiet" href="${blobUrl}" download="${name || 'image.png'}">${told('Download')}</a></div></div>`
  },

  // A name is enough for a card, even when the file itself is no longer at hand.
  pdf: (message, chat) => (message.pdfBlobUrl || message.pdfName) && fileCardHtml76(message, 'pdf', chat),
  file: (message, chat) => (message.fileBlobUrl || message.fileName) && fileCardHtml76(message, 'file', chat),
  'link-preview': ({ preview159 }) => preview159?.url && previewCardHtml159(preview159),

  recording: (message, chat) =>
    message.role === 'user' &&
    message.voiceAudio63 &&
    html`<div class="recording"><audio controls preload="metadata" src="${message.voiceAudio63}"></audio><button type="button" class="button quiet" data-voice-audio-remove63>${stepIn(message, chat)('Remove recording')}</button></div>`,
})

/** Of what was sent, only pictures can be looked at again. */
export function isPicture({ dataUrl }: SentFile): boolean {
  // The address decides, not the name or type: "d.png" at an https address is no picture here, nor
  // is a file without dataUrl.
  return /^(?:data:image\/|blob:)/i.test(dataUrl ?? '')
}

function fileTile(file: SentFile): Markup {
  const { name, type, dataUrl, attachmentId20 } = file
  if (isPicture(file)) {
    return html`<button type="button" class="file-chip" data-open-sent="${name}" title="${name}"><img src="${dataUrl}" alt=""><span class="mini-name">${name}</span></button>`
  }
  // Without a stored id there is nothing to open, so such a sound gets the plain tile below.
  if (type?.startsWith('audio/') && attachmentId20) {
    return html`<button type="button" class="file-chip document" data-open-stored="${attachmentId20}" title="${name}">${icon('voice-note')}<span class="mini-name">${name}</span></button>`
  }
  // Either sign is enough: "b.PDF" without a type counts as well.
  const isPdf = /\.pdf$/i.test(name) || type === 'application/pdf'
  return html`<div class="file-chip document" title="${name}">${icon(isPdf ? 'pdf' : 'file')}<span class="mini-name">${name}</span></div>`
}

/** Who has sent the chat would learn from a picture of theirs that it is read, and when. An encyclopedia tells them nothing. */
function foundPicture(address: string, about: Described, message: Message, chat: Chat): Markup {
  const url = URL.canParse(address) ? new URL(address) : null
  // The host alone is not enough: a page of an encyclopedia that holds another address in its path
  // may go there itself. An address that can't be parsed is never of reference.
  const isOfReference = url !== null && isWorkOfReference(url.hostname) && addressesWithin(url).length === 0
  if (!message.brought || isOfReference || loadsByItself(address, {}))
    return pictureCard(address, about, stepIn(message, chat))
  // The caption stands within the square brackets of Markdown, so its marks are taken out first.
  return html`<div class="reading" dir="auto">${fmt(`![${withoutMarks(about.caption ?? '')}](<${address}>)`)}</div>`
}

interface Described {
  caption: string | undefined
  name: string
}

/**
 * The picture has no address until media-controls.ts has found one: those on the relay come only with its headers, and a
 * token that once stood in an address must not reach the page.
 */
function pictureCard(address: string, { caption, name }: Described, told: (english: string) => string): Markup {
  const source = withoutToken(address)
  return html`<div class="img-card"><img data-image-source76="${source}" alt="${caption}" loading="lazy">${captionLine(caption)}<div class="img-actions"><button type="button" class="button quiet" data-view-source76="${source}">${told('View full')}</button><button type="button" class="button quiet" data-dl-source76="${source}" data-name="${name}">${told('Download')}</button></div></div>`
}

function captionLine(caption?: string): Markup | '' {
  return caption ? html`<div class="img-caption68" dir="auto">${caption}</div>` : ''
}

function withoutToken(address: string): string {
  if (!URL.canParse(address)) return address
  const url = new URL(address)
  // Left exactly as written when there is no token, since reading href back may spell an address
  // differently. With one, "own.jpg?ct=secret&w=2" becomes "own.jpg?w=2".
  if (!url.searchParams.has('ct')) return address
  url.searchParams.delete('ct')
  return url.href
}
