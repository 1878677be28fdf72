import type { Chat } from '#core/records'
import { zipWorkspaces } from '#files/archives/zip'
import { cut } from '#rules/text'

const guides = [
  'AGENTS.md',
  'CLAUDE.md',
  'CONTRIBUTING.md',
  '.github/CONTRIBUTING.md',
  '.cursorrules',
  '.github/copilot-instructions.md',
]
const longest = 40_000
const latest = 20

/** How a project that was sent as an archive wants to be worked on, as it says itself. */
export function guideTextForChat20({ messages }: Chat): string {
  const keys = messages.slice(-latest).flatMap(({ files = [] }) => files.flatMap(({ zipKey }) => zipKey ?? []))
  const texts = [...new Set(keys)].flatMap((key) => guides.map((name) => zipWorkspaces.get(key)?.files.get(name) ?? ''))
  return cut(texts.find((text) => text.trim()) ?? '', longest)
}
