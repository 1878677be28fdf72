/** What these rules read of a chat. */
export interface ChannelChat {
  projectId?: string | null
  channel76?: string
}

export interface ChannelProject {
  id?: string
  name?: string
  instructions?: string
}

/** The state's map, or a list of the same records. */
export type Projects<P extends ChannelProject = ChannelProject> = Readonly<Record<string, P>> | readonly P[]

export type Channels = Readonly<Record<string, { instructions?: string }>>

export interface ChannelEntry<C> {
  id: string
  name: string
  kind: 'builtin' | 'project'
  chats: C[]
}

/** "work", "personal" or the id of the chat's project. */
export function channelForChat76(chat: ChannelChat | null | undefined, projects: Projects): string {
  // A project id counts only while a known project carries it; otherwise the chat falls back to a
  // built-in channel. Object.values reads a map and a list alike, so a map's keys play no part,
  // only the id inside each record.
  const project = chat?.projectId && Object.values(projects ?? {}).some((known) => known?.id === chat.projectId)
  return project ? chat.projectId! : builtinChannel(chat)
}

function builtinChannel(chat: ChannelChat | null | undefined): 'work' | 'personal' {
  // The match is exact: "Work", a missing field and a missing chat all give "personal".
  return chat?.channel76 === 'work' ? 'work' : 'personal'
}

export function channelInstructions76(
  chat: ChannelChat | null | undefined,
  channels: Channels,
  projects: Projects,
): string {
  const id = channelForChat76(chat, projects)
  // Own properties only, because a project with the id "constructor" would otherwise reach what
  // the object inherits.
  const own = Object.hasOwn(channels ?? {}, id) ? channels[id] : undefined
  const project = Object.values(projects ?? {}).find((known) => known?.id === id)
  // Text of nothing but white space counts as none, so the project's instructions get their turn.
  return written(own?.instructions) || written(project?.instructions)
}

function written(instructions: unknown): string {
  return typeof instructions === 'string' ? instructions.trim() : ''
}

/** Work, Personal and every project, each with its chats. */
export function channelsList76<C extends ChannelChat>(
  _channels: Channels,
  projects: Projects,
  chats: readonly C[],
): ChannelEntry<C>[] {
  const entry = (id: string, name: string, kind: ChannelEntry<C>['kind']): ChannelEntry<C> => ({
    id,
    name,
    kind,
    chats: [],
  })
  const entries = [entry('work', 'Work', 'builtin'), entry('personal', 'Personal', 'builtin')]
  for (const project of Object.values(projects ?? {})) {
    if (project?.id) entries.push(entry(project.id, project.name || 'Project', 'project'))
  }
  // The map holds the same entry objects as the list, so a chat pushed through it shows up in what
  // is returned.
  const byId = new Map(entries.map((listed) => [listed.id, listed]))
  // A project id without an entry leads to the built-in channel, which is in the map from the
  // start; hence the assertion.
  for (const chat of chats ?? []) (byId.get(chat?.projectId ?? '') ?? byId.get(builtinChannel(chat)))!.chats.push(chat)
  return entries
}
