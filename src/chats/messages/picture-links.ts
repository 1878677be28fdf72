/*
 * Gathers picture sources from the elements of a row, fetches their bytes one after another and
 * turns them into expiring links. A picture that fails or is refused is skipped, and the rest go
 * on.
 */
import { fetchFile } from '#chats/messages/media-controls'
import { blobToBase6476, createExpiringFileLink76 } from '#chats/sharing/shared-link'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Message } from '#core/records'

const mostLinks = 3
/**
 * In bytes, 10 × 1024 × 1024; a picture of just this size still passes.
 */
const largestLinked = 10_485_760

/** The pictures of a row as links that work once, for a message that is shared. Those that can't be had are left out. */
export async function expiringImageLinks89(
  message: Message,
  row: HTMLElement,
): Promise<{ name: string; url: string }[]> {
  const found = Array.from(row.querySelectorAll<HTMLElement>('[data-dl-source76]'), ({ dataset }) => ({
    source: dataset.dlSource76!,
    name: dataset.name || 'image.jpg',
  }))
  const made = Array.from(row.querySelectorAll<HTMLElement>('[data-local-view40]'), ({ dataset }) => ({
    source: dataset.localView40!,
    name: message.imageName || 'image.png',
  }))
  const links: { name: string; url: string }[] = []
  // The cut comes before the fetching: with two found and two made, the second made one is
  // dropped, even if an earlier one fails.
  for (const { source, name } of [...found, ...made].slice(0, mostLinks)) {
    const url = await guard('Making a link to a picture', () => linkTo(source, name), null)
    if (url) links.push({ name, url })
  }
  return links
}

async function linkTo(source: string, name: string): Promise<string | null> {
  // Only blob: and data: sources are fetched here when getImageBlob76 has nothing; another address
  // gives null.
  const blob =
    (await late.getImageBlob76?.(source)) ?? (/^(?:blob|data):/.test(source) ? await fetchFile(source) : null)
  if (!blob || blob.size === 0 || blob.size > largestLinked) return null
  const { barePhoto } = await import('#photos/without-traces')
  const text = await blobToBase6476(await barePhoto(blob))
  return (text && (await createExpiringFileLink76(name, text))) || null
}
