import { addToComposer } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { isRecord } from '#core/readers'
import { fileFrom } from '#files/blobs'
import { safely, textOf } from '#rules/text'

export type Received =
  | { ok: true; text: boolean /** Handed on. */; files: number; refused: number }
  | { ok: false; error: 'That share could not be read.' }

export const MAX_FILES = 10

declare global {
  interface Window {
    /** For the Android app around the page. */
    VexoraShare101: { receiveShared: typeof receiveShared; MAX_FILES: number }
  }
}

/** What another app shares comes into the composer, after whatever stands there. Sending is up to the user. */
export async function receiveShared(payload: unknown): Promise<Received> {
  const shared = typeof payload === 'string' ? safely<unknown>(() => JSON.parse(payload), null) : payload
  if (!isRecord(shared)) return { ok: false, error: 'That share could not be read.' }
  const words = [shared.title, shared.text, shared.url].map(textOf).filter(Boolean).join('\n')
  const text = words !== '' && addToComposer(words, 'unknown')
  const entries = Array.isArray(shared.files) ? shared.files : []
  const files = entries.slice(0, MAX_FILES).flatMap((entry) => safely(() => toFile(entry), []))
  const taken = files.length > 0 && (await guard('Taking up shared files', () => handOver(files), false))
  const count = taken ? files.length : 0
  return { ok: true, text, files: count, refused: entries.length - count }
}

async function handOver(files: File[]): Promise<boolean> {
  await late.handleFiles?.(files)
  return late.handleFiles !== undefined
}

function toFile(entry: unknown): File | [] {
  const { name, type, dataUrl } = isRecord(entry) ? entry : {}
  return fileFrom(textOf(dataUrl), textOf(name) || 'shared-file', textOf(type)) ?? []
}

const shares = ['title', 'text', 'url']

/** The installed web app is opened with what is shared in its address. A reload must not share it again. */
export function takeSharedAddress(): void {
  const address = new URL(location.href)
  const read = (name: string) => address.searchParams.get(name) ?? ''
  // Browsers put what is shared in place of the mark that the manifest names.
  const { searchParams } = address
  if (searchParams.has('share101') ? read('share101') !== '1' : !shares.some((name) => searchParams.has(name))) return
  void receiveShared({ title: read('title'), text: read('text'), url: read('url') })
  for (const name of ['share101', ...shares]) address.searchParams.delete(name)
  history.replaceState(history.state, '', address)
}
