import type { ChildProcess } from 'node:child_process'
import type { Reach } from '#rules/safety/reach'
import type { Outside } from '../outside/way-out'

/** What a shell runs in, with a sandbox or without. */
export interface Room {
  /** Takes and gives lines as `inside.js` reads and writes them. */
  child: ChildProcess
  /** Where the chat keeps its files. */
  folder: string
  /** The process that all others in a sandbox descend from. 0 while it isn't known, and where there is none. */
  first(): number
  /** Something may have come in from outside. */
  hasReached(): boolean
  /** Ends all that runs in it. */
  end(): void
}

export interface Start {
  /** Where the chat keeps its files. */
  folder: string
  /** As the shell itself names it. */
  cwd?: string
  env?: Record<string, string>
  /** Servers that no command may reach, though they have public names: our own. */
  closedHosts: readonly string[]
  /** Where its programs may go now. Without it, to all public addresses. */
  reach?: (() => Reach) | undefined
  outside?: Outside
}

/** Nobody sits at the terminal: what would open an editor or a pager goes on. */
export const manners = {
  TERM: 'dumb',
  PAGER: 'cat',
  GIT_PAGER: 'cat',
  GIT_EDITOR: 'true',
  GIT_TERMINAL_PROMPT: '0',
  npm_config_yes: 'true',
  npm_config_update_notifier: 'false',
  PIP_DISABLE_PIP_VERSION_CHECK: '1',
  DEBIAN_FRONTEND: 'noninteractive',
}
