import type { Told } from '#core/says'

/**
 * What runs now is a table too. A room that works for a while tells of it in a file `running-now.ts` of its own, which
 * the Status screen takes up by itself, and loads only when it's opened:
 *
 *   // src/builder/running-now.ts
 *   export function runningNow(): RunningWork[] {
 *     return builds.map(({ chat, startedAt }) => ({
 *       id: `build:${chat.id}`,
 *       kind: 'build',
 *       title: `Building in "${chat.title || 'Chat'}"`,
 *       said: chat,
 *       about: 'Writing index.html',
 *       startedAt,
 *       stop: () => stopBuild(chat.id),
 *     }))
 *   }
 *
 * It's asked once a second while the screen is open, so it reads what the room knows anyway, and no history.
 */
export interface RunningWork {
  /** The same as long as the work goes on. */
  id: string
  kind: WorkKind
  /** In English. The screen tells it in the language of `said`, by the sentences `running.…` of the settings. */
  title: string
  /** The chat that it is for, or the order for it. */
  said?: Told
  /** What it is at just now. */
  about?: string
  detail?: string
  /** 0 when nobody knows. */
  startedAt: number
  /** Its last sign of life. */
  lastActivityAt?: number
  /** What the first line of the screen says, when it isn't the title and what it is at. */
  headline?: string
  /** What holds it up. The first line then says this and nothing else. */
  trouble?: string
  /** Ends it for good: nothing takes it up again. Without it, there is no button. */
  stop?(): unknown
  /** The word on the button, when that isn't "Stop". */
  stopName?: string
}

/** What matters most to the user stands first: the first line of the screen tells of it. */
export const workKinds = ['generation', 'build', 'browser', 'job', 'shell', 'waiting', 'quiet'] as const
export type WorkKind = (typeof workKinds)[number]

/** What a file `running-now.ts` exports. */
export interface RunningSource {
  runningNow(): RunningWork[]
}
