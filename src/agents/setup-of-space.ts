/*
 * Finds the project or channel that a chat belongs to and names the files that would describe its
 * setup, as paths built from its routines and projects. Entries without a name are left out.
 */
import type { Channel, Chat, Project } from '#core/records'
import { state } from '#core/state'
import { isRecord, listOf } from '#rules/record'
import { channelForChat76 } from '#rules/records/spaces'
import { asLine, textOf } from '#rules/text'

/**
 * Counts "team.md" as well, and routines come before projects: with 8 routines and 5 projects,
 * only 2 projects are named.
 */
const mostFiles = 11

/** The setup of the chat's space, as files: its own, and one for each routine and each project. */
export function r6TeamFilesForChat20(chat: Chat): { id: string; record: Channel | Project | null; files: string[] } {
  const projects = Object.values(state.projects)
  const id = channelForChat76(chat, state.projects)
  const record = projects.find((project) => project?.id === id) ?? state.channels76[id === 'work' ? id : 'personal']
  const nameOf = (entry: unknown) => asLine(textOf(isRecord(entry) ? entry.name : entry))
  const filesIn = (folder: string, entries: unknown) =>
    listOf(entries).flatMap((entry) => (nameOf(entry) ? `${folder}/${nameOf(entry)}` : []))
  const own = record && 'projects' in record ? record.projects : projects.filter((project) => project?.id)
  const files = ['team.md', ...filesIn('routines', record?.routines), ...filesIn('projects', own)]
  return { id, record, files: files.slice(0, mostFiles) }
}
