import { zipSync } from 'fflate'

/** An archive of these files, in their order. */
export async function packFiles(members: readonly [name: string, content: Blob][]): Promise<Blob> {
  const bytes: Record<string, Uint8Array> = Object.create(null)
  for (const [name, content] of members) bytes[name] = new Uint8Array(await content.arrayBuffer())
  return new Blob([zipSync(bytes, { level: 6 })], { type: 'application/zip' })
}
