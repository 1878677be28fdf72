/*
 * Registers the settings screen for team files; its module is imported only when `load` is called.
 */
import { addSettings } from '#kit/settings-table'

addSettings({
  id: 'settings-teamfiles',
  row: 'teamFilesRow',
  back: 'teamFilesBack',
  panel: 'teamfiles',
  title: 'Team files',
  about: 'Agents, and a whole setup in one file',
  icon: 'file',
  under: 'settings-advanced',
  words: 'agent import export share subagent routines',
  load: () => import('#agents/team-files'),
})
