/*
 * Registers the studio, the gallery and the makers page in the settings table. Each screen's code
 * is imported only when its `load` is called, so the table itself stays light.
 */
import { state } from '#core/state'
import { addSettings } from '#kit/settings-table'

/**
 * Counts rows, not runs: a run with one running and one completed row adds 1. Failed and canceled
 * rows count too, as only `running` is left out.
 */
const finished = () =>
  state.genRuns136.list.reduce((sum, { rows }) => sum + rows.filter(({ status }) => status !== 'running').length, 0)

addSettings(
  {
    id: 'genStudio133',
    panel: 'genstudio163',
    row: 'genStudioRow133',
    title: 'Generation studio',
    about: 'Make images and videos from a prompt',
    icon: 'camera',
    group: 'stuff',
    value: () => 'Image · Video',
    words: 'pictures images videos generate draw models size',
    load: () => import('#studio/studio-screen'),
  },
  {
    id: 'genGallery137',
    panel: 'gengallery163',
    row: 'genGalleryRow137',
    back: 'genGalleryBack137',
    title: 'Gallery',
    about: 'Pictures and videos that were made',
    icon: 'image',
    group: 'stuff',
    // A function, so the number is taken from the state at each call.
    value: () => (finished() > 0 ? `${finished()} ${finished() === 1 ? 'run' : 'runs'}` : 'No runs yet'),
    words: 'pictures images videos favorites generated',
    load: () => import('#studio/gallery/screen'),
  },
  {
    id: 'settings-makers',
    title: 'Pictures and videos',
    icon: 'image',
    under: 'settings-models',
    words: 'picture image video server connect address key',
    load: () => import('#studio/makers-screen'),
  },
)
