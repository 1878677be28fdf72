import { state } from '#core/state'
import { addSettings } from '#kit/settings-table'

const finished = () =>
  state.genRuns136.list.reduce((sum, { rows }) => sum + rows.filter(({ status }) => status !== 'running').length, 0)

addSettings({
  id: 'genGallery137',
  panel: 'gengallery163',
  row: 'genGalleryRow137',
  back: 'genGalleryBack137',
  title: 'Gallery',
  about: 'Pictures and videos that were made',
  icon: 'image',
  group: 'stuff',
  value: () => (finished() > 0 ? `${finished()} ${finished() === 1 ? 'run' : 'runs'}` : 'No runs yet'),
  words: 'pictures images videos favorites generated',
  load: () => import('#studio/gallery/screen'),
})
