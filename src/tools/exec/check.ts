import { oc2SplitCommands130 } from '#tools/exec/helpers'
import { gateRun20 } from '#tools/gate'

interface Checked {
  /** The commands that it is made of. */
  parts: string[]
  /** Why it may not run and what would, as the end of a sentence without its full stop. */
  refusal: string | null
  /** The reason alone, as the safety gate gives it. */
  reason: string
}

/** For each reason of the safety gate, a way that works. */
const ways: Readonly<Record<string, string>> = {
  'target looks like a secret path':
    'What a command shows goes to a model too, so files with keys stay closed here. A copy without the keys can be shown',
  'piped into a shell': 'Save the script to a file first, then run that file',
  'privilege escalation is never run': 'Leave out sudo: packages can be installed here without it',
  'recursive delete of a system location': 'Name the folders or files that are to go',
  'recursive delete under /': 'Name them by their place in the folder of this chat, as in rm -r build',
  'redirect into a system directory': 'Write to a file in the folder of this chat',
  'ownership or permission change of an absolute path': 'Name the file by its place in the folder of this chat',
}

/** It's asked when a command comes up and again in the moment of running, and what is judged is what is run. */
export function checkCommand(command: string): Checked {
  const parts = oc2SplitCommands130(command)
  const { decision, reason } = gateRun20(command)
  if (decision !== 'BLOCK') return { parts, refusal: null, reason: '' }
  const why = reason.replace('latched BLOCK: ', '') || 'the safety gate refused it'
  return { parts, refusal: ways[why] ? `${why}. ${ways[why]}` : why, reason: why }
}
