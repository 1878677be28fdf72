import { openDB } from 'idb'

/** Whole copies of the saved state, kept where a site has far more room than in the key-value store. */
const stores = 'copies'

export type CopyName = 'before-migration' | 'before-import'

export async function keepCopy(name: CopyName, text: string): Promise<void> {
  const database = await open()
  try {
    await database.put(stores, text, name)
  } finally {
    database.close()
  }
}

export async function readCopy(name: CopyName): Promise<string | null> {
  const database = await open()
  try {
    const text = await database.get(stores, name)
    return typeof text === 'string' && text ? text : null
  } finally {
    database.close()
  }
}

export async function dropCopy(name: CopyName): Promise<void> {
  const database = await open()
  try {
    await database.delete(stores, name)
  } finally {
    database.close()
  }
}

function open() {
  return openDB('vexora-copies', 1, { upgrade: (database) => void database.createObjectStore(stores) })
}
