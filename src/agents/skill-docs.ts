import { formatCustomCommand, parseCustomCommand } from '#agents/runtime/skills'
import { r6SkillDocs20 } from '#agents/runtime-state'

/** Keeps what a skill does and takes. */
export function r6SkillCommandDoc20(name: string, description: string, body: string): string {
  const text = formatCustomCommand(name, description, body)
  r6SkillDocs20.set(name, text)
  return text
}

export function r6SkillHelp20(name: string): { name: string; description: string; usage: string } | null {
  const text = r6SkillDocs20.get(name)
  if (text === undefined) return null
  const { description, args } = parseCustomCommand(text)
  return { name, description, usage: args.map((place) => `{{${place}}}`).join(' ') }
}

/** How a skill is called; the fallback where nothing is kept of it. */
export function r6SkillUsage20(name: string, fallback: string): string {
  const { description = '', usage = '' } = r6SkillHelp20(name) ?? {}
  if (!description) return fallback
  return usage ? `${description} Usage: /${name} ${usage}` : description
}
