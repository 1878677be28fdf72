import { openDB } from 'idb'
import { readDevice, writeDevice } from '#core/device-store'
import type { Chat } from '#core/records'
import { isRecord, listOf, recordOf } from '#rules/record'

export type Backend = NonNullable<NonNullable<Chat['selfChat160']>['backend']>

export const SELFCHAT_BACKEND_LABEL160: Record<Backend, string> = {
  local: 'A folder on this computer',
  gdrive: 'Google Drive',
  dropbox: 'Dropbox',
}

/** Where the copies of the chats live. It belongs to this device alone. */
export interface Place {
  on: boolean
  backend: Backend | null
  /** To be shown. */
  folderName?: string | undefined
  /** Of the folder on Drive that holds all copies. */
  driveFolderId?: string | undefined
  dropboxPath?: string | undefined
  /** Tells one place from the next. */
  chosenAt: number
  lastWrite: LastWrite | null
  /** Chats whose copy isn't whole: it was begun, or couldn't be written. */
  unfinished: string[]
  /** The user has been told that nothing can be written, and isn't told again until it has worked. */
  isTold: boolean
}

export interface LastWrite {
  at: number
  ok: boolean
  /** A sentence, empty when it went well. */
  error: string
  /** Files beside the conversation itself. */
  artifacts: number
  /** Those that the place can't take. */
  skipped: number
}

export interface FileToWrite {
  name: string
  content: string | Blob
}

/** What the folder of a chat gets. */
export interface Copy {
  files: FileToWrite[]
  artifacts: FileToWrite[]
}

export interface Kept {
  /** A sentence, empty when it went well. */
  error: string
  artifacts: number
  skipped?: number
  /** Another chat would fare no better. */
  isOver?: boolean
}

/** One place for copies. */
export interface Keeper {
  /** Under the first of the names that is free there, which the chat then keeps. */
  write(chat: Chat, names: readonly string[], copyOf: (name: string) => Copy): Promise<Kept>
  /** One that isn't there any more counts as removed; anything else that goes wrong throws. */
  remove(chat: Chat): Promise<void>
}

const key = 'vexora_selfchat160'
const nowhere: Place = { on: false, backend: null, chosenAt: 0, lastWrite: null, unfinished: [], isTold: false }

export function selfChatPlace160(): Place {
  return readDevice(key, (stored) => {
    if (!isRecord(stored)) return { ...nowhere }
    const { on, backend, chosenAt, lastWrite, unfinished, isTold } = stored
    const text = (name: string) => (typeof stored[name] === 'string' ? stored[name] : undefined)
    return {
      on: on === true,
      backend:
        typeof backend === 'string' && Object.hasOwn(SELFCHAT_BACKEND_LABEL160, backend) ? (backend as Backend) : null,
      folderName: text('folderName'),
      driveFolderId: text('driveFolderId'),
      dropboxPath: text('dropboxPath'),
      chosenAt: Number(chosenAt) || 0,
      lastWrite: readLastWrite(lastWrite),
      unfinished: listOf(unfinished).filter((id) => typeof id === 'string'),
      isTold: isTold === true,
    }
  })
}

function readLastWrite(stored: unknown): LastWrite | null {
  const { at, ok, error, artifacts, skipped } = recordOf(stored)
  if (typeof at !== 'number') return null
  const count = (value: unknown) => Number(value) || 0
  return { at, ok: ok === true, error: String(error ?? ''), artifacts: count(artifacts), skipped: count(skipped) }
}

export function saveSelfChatPlace160(place: Partial<Place> = {}): void {
  writeDevice(key, { ...nowhere, ...place })
}

/** Other tabs write here too, so only what is named is changed, and on what stands there now. */
export function changePlace(change: (place: Place) => Partial<Place>): void {
  const place = selfChatPlace160()
  saveSelfChatPlace160({ ...place, ...change(place) })
}

/** Browsers give a folder as an object that only this kind of store can hold. */
const [handles, local] = ['handles', 'local']

export type Folder = FileSystemDirectoryHandle & {
  queryPermission?(wanted: { mode: 'readwrite' }): Promise<PermissionState>
  requestPermission?(wanted: { mode: 'readwrite' }): Promise<PermissionState>
}

declare global {
  interface Window {
    /** Missing on phones, and in browsers that can't write into folders. */
    showDirectoryPicker?(options: { mode: 'readwrite'; id?: string }): Promise<Folder>
  }
}

export async function selfChatGetLocalHandle160(): Promise<Folder | null> {
  const database = await open()
  try {
    return (await database.get(handles, local)) ?? null
  } finally {
    database.close()
  }
}

export async function selfChatPutLocalHandle160(folder: Folder): Promise<void> {
  const database = await open()
  try {
    await database.put(handles, folder, local)
  } finally {
    database.close()
  }
}

function open() {
  return openDB('vexora-selfchat160', 1, { upgrade: (database) => void database.createObjectStore(handles) })
}
