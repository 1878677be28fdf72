import { addSettings } from '#kit/settings-table'

addSettings(
  {
    id: 'settings-sharing',
    title: 'What has been allowed',
    icon: 'share',
    under: 'settings-perms105',
    load: () => import('#tools/permissions-pane'),
  },
  {
    id: 'settings-shared-with',
    title: 'Permission',
    icon: 'share',
    under: 'settings-sharing',
    load: () => import('#tools/permission-detail'),
  },
)
