import { addSettings } from '#kit/settings-table'
import { canInstall, promptInstall93 } from '#shell/install'

addSettings({
  id: 'installRow93',
  title: 'Install Vexora',
  about: 'Add Vexora to your home screen',
  icon: 'get-app',
  group: 'you',
  place: 6,
  words: 'app phone',
  isShown: canInstall,
  press: promptInstall93,
})
