import { spawn } from 'node:child_process'
import inside from './inside.js?raw'
import { manners, type Room, type Start } from './room'

/** What a program of the user's own needs. The rest may hold keys: they are the server's, and no command's. */
const passedOn =
  /^(?:PATH|HOME|USER|LOGNAME|SHELL|LANG|LC_\w+|TZ|TMPDIR|DISPLAY|WAYLAND_DISPLAY|SSH_AUTH_SOCK|XDG_\w+)$/

/** Without a sandbox, for those who want that: with all that the user of this server may do. */
export function openOnHost({ folder, cwd, env }: Start): Room {
  const own = Object.entries(process.env).filter(([name]) => passedOn.test(name))
  const order = { cwd: cwd || folder, env }
  const child = spawn(process.execPath, ['--input-type=module', '-e', inside], {
    stdio: ['pipe', 'pipe', 'ignore'],
    cwd: folder,
    env: { ...Object.fromEntries(own), ...manners, VEXORA_START: JSON.stringify(order) },
  })
  // It ends its terminals with it, and would do so too when this server is gone.
  return { child, folder, first: () => 0, hasReached: () => true, end: () => void child.stdin?.end() }
}
