import { moveChatToChannel76, moveTo, namedProjects, spaceName } from '#chats/lists/projects'
import type { Chat } from '#core/records'
import { is, type Piece, said } from '#wishes/said'

/** Where a chat goes that is to be in "Work" or in "the Garden project", if there is such a place. */
export function placeCalled(named: string): { name: string; move(chat: Chat): void } | null {
  const wanted = named.replace(/[«»]/g, '"')
  const project = namedProjects().find(({ name }) => isCalled(name, wanted) || isCalled(wanted, name))
  if (project) return { name: project.name, move: (chat) => moveTo(chat, { projectId: project.id }) }
  const channel = Object.keys(channelNames).find((id) => channelNames[id]!.some((name) => isCalled(name, wanted)))
  return channel ? { name: spaceName(channel), move: ({ id }) => moveChatToChannel76(id, channel) } : null
}

const channelNames: Readonly<Record<string, readonly string[]>> = {
  work: ['work', 'arbeit', 'trabajo', 'travail', 'lavoro', 'trabalho', '工作'],
  personal: [
    ...['personal', 'privat', 'persönlich', 'persönliches', 'personnel', 'privé', 'personale', 'pessoal', '个人'],
  ],
}

/** "Garden" is meant by "zum Projekt Garden" and "nella cartella «Garden»", and not by "Garden tools". */
function isCalled(name: string, wanted: string): boolean {
  const start = wanted.toLowerCase().indexOf(name.toLowerCase())
  const isIn = (piece: Piece) => piece.start >= start && piece.end <= start + name.length
  const isAround = (piece: Piece) => is(piece, 'little', 'own', 'onto', 'within', 'end', 'chatPlace')
  return name !== '' && start >= 0 && said(wanted).pieces.every((piece) => isIn(piece) || isAround(piece))
}
