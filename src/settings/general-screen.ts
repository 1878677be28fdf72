export { drawControls as draw } from '#settings/home'
