import { guard } from '#core/guard'
import { repaint } from '#core/shows'
import { save } from '#core/storage'
import { findModel } from '#studio/find-model'
import type { LibraryRecord, MediaEntry, MediaRole, Surface } from '#studio/types'
import { loadUploads135 } from '#studio/uploads'
import { genMediaEntries135, genMediaSet139, genPickedModel133 } from '#studio/what-is-chosen'

/** The uploaded files, as the last look has found them. Null before the first. */
let library: LibraryRecord[] | null = null

export const genLibrary135 = (): readonly LibraryRecord[] => library ?? []
export const genLibraryFind135 = (id: string): LibraryRecord | undefined => library?.find((one) => one.id === id)

export const genMediaFor135 = (surface: Surface, role: MediaRole): MediaEntry[] =>
  genMediaEntries135(surface).filter((entry) => entry.role === role)

/** How many files the picked model takes for a role. */
export const capOf = (surface: Surface, role: MediaRole): number =>
  findModel(genPickedModel133(surface))?.roles[role] ?? 0

const entryFor = (role: MediaRole, { id, name, kind }: LibraryRecord): MediaEntry => ({
  id: `genm-${Date.now().toString(36)}-${Math.floor(Math.random() * 2 ** 32).toString(36)}`,
  role,
  recordId: id,
  name: name || 'file',
  kind,
})

/** False when the role is full or has the file already. */
export function genAttachRecord135(surface: Surface, role: MediaRole, id: string): boolean {
  const record = genLibraryFind135(id)
  const present = genMediaFor135(surface, role)
  const cap = capOf(surface, role)
  if (!record || (cap > 0 && present.length >= cap) || present.some(({ recordId }) => recordId === id)) return false
  genMediaSet139(surface, [...genMediaEntries135(surface), entryFor(role, record)])
  save()
  return true
}

/** These files and no others. What was there stays the same entry. */
export function genApplyRole135(surface: Surface, role: MediaRole, ids: readonly string[]): void {
  const entries = genMediaEntries135(surface)
  const kept = entries.filter((entry) => entry.role === role && ids.includes(entry.recordId))
  const added = ids.flatMap((id) => {
    const record = kept.some(({ recordId }) => recordId === id) ? undefined : genLibraryFind135(id)
    return record ? [entryFor(role, record)] : []
  })
  genMediaSet139(surface, [...entries.filter((entry) => entry.role !== role), ...kept, ...added])
  save()
}

export function genRemoveMedia135(surface: Surface, id: string): void {
  genMediaSet139(
    surface,
    genMediaEntries135(surface).filter((entry) => entry.id !== id),
  )
  save()
}

/** Looks again, and lets go of what is attached but no longer there. */
export async function genLibraryRefresh135(): Promise<readonly LibraryRecord[]> {
  const loaded = await guard('Reading the uploaded files', loadUploads135, null)
  library = loaded ?? []
  for (const surface of loaded ? (['image', 'video'] as const) : []) {
    const entries = genMediaEntries135(surface)
    const there = entries.filter(({ recordId }) => genLibraryFind135(recordId))
    if (there.length < entries.length) {
      genMediaSet139(surface, there)
      save()
    }
  }
  repaint()
  return library
}
