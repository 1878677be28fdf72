import { guard } from '#core/guard'

/** A run makes it before its first step, so that no Stop can come too early to be heard. */
export interface StopScope {
  readonly stopped: boolean
  readonly listeners: readonly (() => unknown)[]
  /** Made ready before the step began. */
  readonly armed: boolean
  /** Something is starting that cannot be stopped until it has started. */
  readonly spawning: boolean
  /** Listeners may be called twice. */
  onStop(listener: () => unknown): StopScope
  arm(): StopScope
  /** False when it had been stopped before. */
  trigger(): boolean
  spawnUninterruptible<Result>(spawn: () => Result | Promise<Result>): Promise<Result>
}

export function createStopScope(): StopScope {
  const listeners: (() => unknown)[] = []
  const tell = () => {
    for (const listener of [...listeners]) guard('Stopping a part of a run', listener, undefined)
  }
  const scope = {
    stopped: false,
    listeners,
    armed: false,
    spawning: false,
    onStop(listener: () => unknown) {
      if (typeof listener === 'function') listeners.push(listener)
      return scope
    },
    arm() {
      scope.armed = true
      return scope
    },
    trigger() {
      if (scope.stopped) return false
      scope.stopped = true
      tell()
      return true
    },
    async spawnUninterruptible<Result>(spawn: () => Result | Promise<Result>): Promise<Result> {
      scope.spawning = true
      try {
        return await spawn()
      } finally {
        scope.spawning = false
        // Whoever pressed Stop while it started has meant it too.
        if (scope.stopped) tell()
      }
    },
  }
  return scope
}
