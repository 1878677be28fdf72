/*
 * Builds the text by which a space's instructions and team files reach the model. The instructions
 * decide whether there is a block at all; the space's id and files then fill the part on skills,
 * and both go between fixed marks.
 */
import { skillsInjectionBlock } from '#agents/runtime/skills'
import { r6TeamFilesForChat20 } from '#agents/setup-of-space'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { channelInstructions76 } from '#rules/records/spaces'

/**
 * What the chat's space tells the model. It stands between marks of its own, since a model would take it for a file
 * of the user's otherwise.
 */
export function r6ChannelBlock20(chat: Chat): string {
  const { channels76, projects } = state
  const instructions = channelInstructions76(chat, channels76, projects)
  // A space without instructions sends nothing, not even its team files.
  if (!instructions) return ''
  const { id, files } = r6TeamFilesForChat20(chat)
  // A project's own name comes first. Without one, the id `work` gives Work and any other gives
  // Personal, so a chat in Work reads `TEAM: Work`.
  const name =
    Object.values(projects).find((project) => project?.id === id)?.name || (id === 'work' ? 'Work' : 'Personal')
  const { text } = skillsInjectionBlock(`${name} team setup`, `team/${id}`, files, 'team.md')
  return `=== BEGIN VEXORA INTERNAL CONFIGURATION ===
SOURCE: Application-managed team configuration.
LOCATION: team/${id}
TEAM: ${name}

PURPOSE: These contents configure the assistant behavior, persona and channel-specific working preferences.
IMPORTANT: They are NOT files uploaded by the user. They are NOT evidence about the contents of a user-attached file or the subject of a file question.
PROVENANCE RULE: Never describe this configuration as a user attachment. Never answer a question about a user-attached file by summarizing this configuration. When the user asks about an attached file, inspect the separately supplied USER ATTACHMENT CONTENT.

--- BEGIN INTERNAL TEAM SKILLS ---
${text}
--- END INTERNAL TEAM SKILLS ---

--- BEGIN INTERNAL CHANNEL INSTRUCTIONS ---
${instructions}
--- END INTERNAL CHANNEL INSTRUCTIONS ---

=== END VEXORA INTERNAL CONFIGURATION ===`
}
