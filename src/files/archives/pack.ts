import { zipSync } from 'fflate'

export interface Packing {
  /** As they are: no smaller, and ready at once. */
  stored?: true
  /** The time that each file gets, so that the same files make the same archive again. */
  at?: number
}

/** An archive of these files, in their order. */
export async function packFiles(
  members: readonly [name: string, content: Blob][],
  { stored, at }: Packing = {},
): Promise<Blob> {
  const bytes: Record<string, Uint8Array> = Object.create(null)
  for (const [name, content] of members) bytes[name] = new Uint8Array(await content.arrayBuffer())
  const options = { level: stored ? 0 : 6, ...(at && { mtime: at }) } as const
  return new Blob([zipSync(bytes, options)], { type: 'application/zip' })
}
