import { guard } from '#core/guard'
import { late } from '#core/late'
import { state } from '#core/state'
import { storedValue, stringify } from '#core/stored-text'
import { allChats } from '#core/whole-chats'
import { downloadBlob } from '#files/downloads'
import { notify20 } from '#kit/notices'
import { recordOf } from '#rules/record'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { permsLoad6 } from '#tools/permission-store'

/**
 * Everything that the assistant holds of the user's work, to be read and kept: no saved login and no key is part of it.
 * A source that fails leaves its own place empty.
 */
export function exportAgentData105(): Record<string, unknown> {
  const read = <T>(name: string, source: () => T, otherwise: T) => guard(`Exporting ${name}`, source, otherwise)
  const { rules, defaults } = permsLoad6()
  const tasks = () => schedulerMirrorRead20().filter(({ done }) => !done)
  return {
    exportedAt: new Date().toISOString(),
    version: '7.0.105',
    chats: read('chats', () => Object.values(recordOf(JSON.parse(stringify(storedValue('chats'))))), []),
    notes: state.notes74,
    files: [],
    tasks: read('tasks', tasks, []),
    goals: state.goals104,
    tracked: state.tracked104,
    feed: state.feed104,
    ideas: state.ideas105,
    meetings: state.meetings105,
    courses: state.studyShelf91.courses,
    permissions: { ...state.perms105, rules, defaults },
  }
}

/** Of files only what is known about them goes along. True when the user has got the file. */
export async function downloadAgentData105(): Promise<boolean> {
  const hand = async () => {
    await allChats()
    const listed = await guard('Listing the files', async () => (await late.fileStore20?.listAll?.()) ?? [], [])
    const files = listed.map((file) => {
      const { id, name, type, size, ts } = recordOf(file)
      return { id, name, type, size, ts }
    })
    const text = JSON.stringify({ ...exportAgentData105(), files }, null, 2)
    return (await downloadBlob(new Blob([text], { type: 'application/json' }), 'vexora-agent-data.json')).ok
  }
  return guard('Exporting the agent data', hand, false)
}

export async function handOverAgentData(): Promise<void> {
  if (await downloadAgentData105()) notify20('action', 'Agent data downloaded.')
  else notify20('fail', 'Could not download your agent data just now.')
}
