import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import type { GateOutcome } from '#builder/job-record'
import { sha256hex20 } from '#rules/hash'
import { safely } from '#rules/text'

/** The same for the same files, whatever their order. Null when there are none. */
export async function filesHash144(files: Readonly<Record<string, string>> | null | undefined): Promise<string | null> {
  const names = Object.keys(files ?? {}).sort()
  if (names.length === 0) return null
  return sha256hex20(names.map((name) => `${name}:${sha256hex20(files![name] ?? '')}\n`).join(''))
}

/** The print of an archive, as anybody can make it of the download. */
export async function sha256Blob144(blob: Blob | null | undefined): Promise<string | null> {
  const bytes = await blob?.arrayBuffer().catch(() => null)
  if (!bytes) return null
  // Only pages that came by https have the platform's own, which doesn't hold up the page.
  const content = new Uint8Array(bytes)
  const print = (await globalThis.crypto?.subtle?.digest('SHA-256', content)) ?? sha256(content)
  return bytesToHex(new Uint8Array(print))
}

const countOf = (items: readonly { status?: string }[], status: string) =>
  items.filter((item) => item.status === status).length

/** What the gate has found, in a line for whoever gets the build. */
export function gateTallyLine144(result: GateOutcome | null | undefined): string {
  if (!result) return ''
  if (result.notApplicable) return 'Checks: scope gate did not apply — syntax and interface checks ran.'
  return safely(() => {
    const { checklist, runtime } = result
    const told = (items: readonly { status?: string }[], other: string) => {
      const [passed, failed] = [countOf(items, 'pass'), countOf(items, 'fail')]
      const open = items.length - passed - failed
      return (failed > 0 ? `, ${failed} failed` : '') + (open > 0 ? `, ${open} ${other}` : '')
    }
    const scope = `${countOf(checklist.items, 'pass')}/${checklist.items.length} passed${told(checklist.items, 'uncertain')}`
    const { items = [], reason = '' } = runtime ?? {}
    const runs = `${countOf(items, 'pass')} passed${told(items, 'not run')}`
    const more = items.length > 0 ? ` (${runs})` : reason && ` — ${reason.slice(0, 120)}`
    return `Checks: scope ${scope} · runtime ${runtime?.status ?? 'not-run'}${more}`
  }, '')
}
