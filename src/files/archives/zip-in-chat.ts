import type { Chat } from '#core/records'
import { type ZipWorkspace, zipWorkspaces } from '#files/archives/zip'
import type { Attachment } from '#files/attachment'

/** The archive that the talk is about: one that came just now, else the one that was sent last. */
export function latestZipWorkspace(
  chat: Chat,
  attached: readonly Attachment[] = [],
): { key: string; ws: ZipWorkspace } | undefined {
  const sent = chat.messages.filter(({ role }) => role === 'user').reverse()
  for (const { zipKey: key } of [...attached, ...sent.flatMap(({ files = [] }) => files)]) {
    const ws = key && zipWorkspaces.get(key)
    if (ws) return { key, ws }
  }
}
