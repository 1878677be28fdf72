export { drawControls as draw } from '#settings/list-of-settings'
