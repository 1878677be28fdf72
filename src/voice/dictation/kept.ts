import { openBox } from '#core/device-database'
import { readDeviceText, removeDevice, writeDevice } from '#core/device-store'

/** Something that was said, until its words stand in the composer. */
export interface SpokenPiece {
  id: string
  /** The dictation that it belongs to. */
  of: string
  /** The chat that was open. Null: none was there yet. */
  chatId: string | null
  /** That was a temporary one: it is kept nowhere, and goes with its chat. */
  isTemporary?: boolean
  at: number
  until: number
  sound: Blob
  /** It was cut while somebody spoke, so it begins with the last words of the piece before. */
  overlaps: boolean
}

const box = openBox<SpokenPiece>('vexora-dictation', 'pieces')
/** Spares each start of the page the look into the box. */
const mark = 'vexora_dictation_left'

export function keepPiece(piece: SpokenPiece): Promise<boolean> {
  if (readDeviceText(mark) === null) writeDevice(mark, 1)
  return box.put(piece)
}

export async function dropPieces(pieces: readonly SpokenPiece[]): Promise<void> {
  for (const { id } of pieces) await box.remove(id)
  if ((await box.all()).length === 0) removeDevice(mark)
}

/** Those that a page has left behind, in the order in which they were said. */
export async function keptPieces(): Promise<SpokenPiece[]> {
  return (await box.all()).sort((one, other) => one.at - other.at)
}

export const hasKeptPieces = (): boolean => readDeviceText(mark) !== null
