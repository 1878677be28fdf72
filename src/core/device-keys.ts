/**
 * Everything that the app keeps on the device, by its name there, and what a reset does with it: whatever tells of the
 * user goes, and what the device is known by elsewhere stays. A new key begins with a row here, or `#core/device-store`
 * doesn't take it. A name that ends with a colon stands for all that begin so.
 */
export const deviceKeys = {
  vexora_v6: 'reset',
  'vexora_v6.bak': 'reset',
  'vexora-build-runner-v20:': 'reset',
  'vexora-turn:': 'reset',
  'vexora-last:': 'reset',
  vexora_deployment: 'reset',
  vexora_app_lock_v1: 'reset',

  vexora_opening: 'reset',
  vexora_drafts103_v1: 'reset',
  vexora_drafts_brought: 'reset',
  'vexora-long-draft:': 'reset',
  vexora_draft_called: 'reset',
  vexora_unsaved_fields: 'reset',
  vexora_offline_queue_v1: 'reset',
  'vexora-queued:': 'reset',
  'vexora-told:': 'reset',
  'vexora-job:': 'reset',
  'vexora-browser-job:': 'reset',
  vexora_push_offered: 'reset',
  vexora_new_devices: 'reset',
  vexora_relay_list: 'reset',
  vexora_activity102_v1: 'reset',
  vexora_bgnotes103_v1: 'reset',
  vexora_came_v1: 'reset',
  'vexora-sessions20': 'reset',
  'vexora-last-active20': 'reset',
  'vexora-speech-retry:': 'reset',
  'vexora-transcript:': 'reset',
  vexora_dictation105_v1: 'reset',
  vexora_dictation_left: 'reset',
  vexora_auth_pending_v1: 'reset',
  vexora_auth_done_v1: 'reset',

  vexora_mode111: 'reset',
  vexora_effort68: 'reset',
  vexora_sidebar161: 'reset',
  vexora_react_freq173: 'reset',
  vexora_del_notice105_v1: 'reset',
  vexora_perms_v1: 'reset',
  vexora_sessions84_v1: 'reset',
  vexora_models_known: 'reset',
  vexora_presets159: 'reset',
  vexora_notify_models190: 'reset',
  vexora_model_context: 'reset',
  'vexora-update-required20': 'reset',
  'vexora-voice-lang20': 'reset',
  'vexora-vision-caps20': 'reset',
  vexora_vision_queue61: 'reset',
  vexora_smolvlm_ready: 'reset',
  vexora_lv_history13: 'reset',
  vexora_bp95: 'reset',
  vexora_verified_urls106_v1: 'reset',
  vexora_browser_site_stats145_v1: 'reset',
  vexora_build_queue144_v1: 'reset',
  vexora_build_failures75_v1: 'reset',
  'vexora_build_checkpoint116_v1:': 'reset',
  vexora_page_on_trial: 'reset',
  vexora_frames_begun: 'reset',
  vexora_browser_tasks78: 'reset',
  vexora_selfchat160: 'reset',
  vexora_mychrome143_v1: 'reset',
  vexora_mychrome_told: 'reset',

  vexora_install_id: 'keep',
  vexora_install_secret: 'keep',
  vexora_vault_id_v1: 'keep',
  vexora_nodekey76: 'keep',
  // By it a backup that was made here is known after a reset.
  vexora_backup_key: 'keep',
  vexora_pair150: 'keep',
  vexora_pair150_at: 'keep',
  vexora_former_key: 'keep',
  vexora_theme: 'keep',
  vexora_theme_migrated705: 'keep',
  // What has not been deleted elsewhere yet: the reset itself leaves it here.
  vexora_sync76: 'keep',
  vexora_pull76: 'keep',
  vexora_reset_stuck64: 'keep',
  vexora_written_at: 'keep',
  'vexora-still-online:': 'keep',
  'vexora-reminder:': 'keep',
  // Of earlier versions.
  'vexora-reminders20': 'keep',
  // Typed in by hand, and nowhere else: a reset of the app leaves the life log alone.
  'vexora_life_notes_v1:': 'keep',
  vexora_life_notes_v1: 'keep',
  vexora_life_notes_v1_kept: 'keep',
} as const

export const databases = {
  'vexora-copies': 'reset',
  'vexora-selfchat160': 'reset',
  'vexora-files-v1': 'reset',
  'ds-uploads': 'reset',
  'vexora-state': 'reset',
  'vexora-gen-uploads': 'reset',
  'vexora-dictation': 'reset',
  'vexora-recordings': 'reset',
  'vexora-waiting': 'reset',
  'vexora-drafts': 'reset',
  'vexora-episodes': 'reset',
  'vexora-reads': 'reset',
  'vexora-r6': 'reset',
  'vexora-main': 'keep',
  // Of earlier versions.
  'vexora-latest': 'reset',
} as const

type Listed = keyof typeof deviceKeys
export type DeviceKey = { [Key in Listed]: Key extends `${string}:` ? `${Key}${string}` : Key }[Listed]

export function staysAtReset(key: DeviceKey): boolean {
  const isNamed = (name: string) => (name.endsWith(':') ? key.startsWith(name) : key === name)
  return Object.entries(deviceKeys).some(([name, atReset]) => atReset === 'keep' && isNamed(name))
}
