/*
 * Keeps a tree of folders and files in maps and answers the calls of a browser's directory handle,
 * errors included. Room and the list of writes are static, so all folders share them and they last
 * until a test resets them. There are no permission methods, which the code that writes copies
 * takes as granted.
 */
import type { Folder } from '#settings/chat-copies/place'

type Entry = MemoryFolder | { text: string }

/**
 * The name is given twice because callers tell errors apart by name, not by message.
 */
const fail = (name: string) => new DOMException(name, name)

/** A folder as browsers give it, without a disk. */
export class MemoryFolder {
  readonly entries: Map<string, Entry> = new Map()
  /** How many more files there is room for. */
  static room: number = Number.POSITIVE_INFINITY
  /** The files that were written, by their names. */
  static writes: string[] = []
  /** Set when the user has removed it. */
  isGone: boolean = false

  asFolder(): Folder {
    return this as unknown as Folder
  }

  /** Each file with its path and text. */
  list(path: string = ''): Record<string, string> {
    // Paths grow on the way down, so b.txt in folder a is listed as a/b.txt. An empty folder
    // leaves no trace.
    const found = [...this.entries].map(
      ([name, entry]): Record<string, string> =>
        entry instanceof MemoryFolder ? entry.list(`${path}${name}/`) : { [path + name]: entry.text },
    )
    return Object.assign({}, ...found)
  }

  async getDirectoryHandle(name: string, { create = false }: { create?: boolean } = {}): Promise<MemoryFolder> {
    const entry = this.entry(name)
    if (entry instanceof MemoryFolder) return entry
    if (entry) throw fail('TypeMismatchError')
    if (!create) throw fail('NotFoundError')
    const made = new MemoryFolder()
    this.entries.set(name, made)
    return made
  }

  async getFileHandle(name: string, { create = false }: { create?: boolean } = {}): Promise<object> {
    if (!this.entry(name) && !create) throw fail('NotFoundError')
    // A new file exists, empty, before anything is written, so a failed first write leaves it
    // behind.
    if (!this.entry(name)) this.entries.set(name, { text: '' })
    const file = this.entry(name) as { text: string }
    // Held back until close, so an aborted or failed write leaves the old text as it was.
    let written = ''
    return {
      getFile: async () => new Blob([file.text]),
      createWritable: async () => ({
        async write(content: string | Blob) {
          written = typeof content === 'string' ? content : await content.text()
        },
        async close() {
          // Each close uses up one place, even for a file that is overwritten. With room for 1,
          // the second close fails.
          if (MemoryFolder.room <= 0) throw fail('QuotaExceededError')
          MemoryFolder.room -= 1
          file.text = written
          MemoryFolder.writes.push(name)
        },
        abort: async () => undefined,
      }),
    }
  }

  async removeEntry(name: string, { recursive = false }: { recursive?: boolean } = {}): Promise<void> {
    const entry = this.entry(name)
    if (!entry) throw fail('NotFoundError')
    if (entry instanceof MemoryFolder && entry.entries.size > 0 && !recursive) throw fail('InvalidModificationError')
    this.entries.delete(name)
  }

  async *keys(): AsyncGenerator<string> {
    yield* this.entries.keys()
  }

  private entry(name: string): Entry | undefined {
    // Looking up, creating and removing all pass through here, so a removed folder fails in each
    // of them.
    if (this.isGone) throw fail('NotFoundError')
    return this.entries.get(name)
  }
}
