/*
 * Prepares each message row once it stands: code blocks, scrolling by keyboard, and a fallback for
 * pictures that fail.
 */
import { whenRowStands } from '#chats/messages/row-parts'
import { enhanceCodeBlocks } from '#render/code'
import { imgFallback68 } from '#render/file-cards'
import { reachScrollers } from '#render/scrollers'

whenRowStands((row, message) => {
  enhanceCodeBlocks(row, message)
  reachScrollers(row)
  for (const picture of row.querySelectorAll<HTMLImageElement>('.text img')) {
    // Error events don't bubble, so each picture needs a listener of its own.
    picture.addEventListener('error', () => imgFallback68(picture))
  }
})
