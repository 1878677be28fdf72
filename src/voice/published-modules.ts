/** The call once more, for programs that look for it among the modules of `Vexora`. */
export { __vexoraVoice43 as Voice } from '#voice/published'
