import { repaint } from '#core/shows'

/**
 * A file that the first screen of a new user does without. It comes seconds later, or with the first letter that is
 * typed; whoever was here before has it before the first paint, so that nothing changes on the screen. Its name ends in
 * `.soon.ts`: the build makes one file of them, and another one of what `turn/sending/send.ts` needs, which comes at once.
 */
export interface Soon<File> {
  /** Whoever looks for it before it is here has it brought, and what was painted without it is painted anew then. */
  readonly now: File | undefined
  /** For whoever can't do without it. */
  come(): Promise<File>
}

const files: Soon<unknown>[] = []

export function soon<File>(load: () => Promise<File>): Soon<File> {
  let file: File | undefined
  let isMissed = false
  let isComing = false
  const own: Soon<File> = {
    get now() {
      if (!file && !isComing) {
        isMissed = isComing = true
        // Without a connection it doesn't come: the next paint asks for it again.
        void own
          .come()
          .catch(() => undefined)
          .finally(() => {
            isComing = false
          })
      }
      return file
    },
    async come() {
      file ??= await load()
      if (isMissed) repaint()
      isMissed = false
      return file
    },
  }
  files.push(own)
  return own
}

/** What doesn't come is asked for again by whoever needs it. */
export async function bringSoon(): Promise<void> {
  await Promise.allSettled(files.map((file) => file.come()))
}
