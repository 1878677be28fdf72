/*
 * Enters the Library in the settings table; its screen is imported when `load` is called.
 */
import { addSettings } from '#kit/settings-table'

addSettings({
  id: 'settings-library105',
  panel: 'library163',
  row: 'libraryRow105',
  back: 'libraryBack105',
  title: 'Library',
  about: 'Everything that is kept, in one place',
  icon: 'library',
  section: 'library',
  words: 'files documents photos downloads uploaded media builds saved pinned find',
  load: () => import('#library/screen'),
})
