import type { PhraseBook } from '#rules/language/phrase-book'

/**
 * A file that the first screen of a new user does without. It comes right after it; whoever was here before has it before
 * the first paint, so that nothing changes on the screen. Its name ends in `.soon.ts`: the build makes one file of them.
 */
export interface Soon<File> {
  /** Once it is here. */
  now?: File
  /** For whoever can't do without it. */
  come(): Promise<File>
}

const files: Soon<unknown>[] = []

export function soon<File>(load: () => Promise<File>): Soon<File> {
  const file: Soon<File> = {
    async come() {
      file.now ??= await load()
      return file.now
    },
  }
  files.push(file)
  return file
}

/** What doesn't come is asked for again by whoever needs it. */
export async function bringSoon(): Promise<void> {
  await Promise.allSettled(files.map((file) => file.come()))
}

/** What stands on the screen of a new user is English until the other languages have come. */
export function soonBook(load: () => Promise<{ book: PhraseBook }>): PhraseBook {
  const file = soon(load)
  return (tongue, english) => file.now?.book(tongue, english) ?? english
}
