/*
 * Gathers functions from agents, builds, models, settings, the relay and the dialogs into two
 * objects, under names without their numeric endings. Nearly all entries are the functions
 * themselves with nothing wrapped around them, so a changed parameter or result reaches outside
 * callers directly. The keys are what those callers hold on to: an inner function may be renamed
 * as long as its key stays, but a renamed key breaks them with no type error here. The imports are
 * static, so loading this module also loads the modules behind every entry, even those that the
 * app elsewhere fetches on first call.
 */
import { pickerAgentModel131 } from '#agents/agent-model'
import * as records from '#agents/agent-of-chat'
import { affinityHeaders131, providerError131, typedWorkerError132 } from '#agents/errors-for-callers'
import { checkSurvivingSubagentJobs132 } from '#agents/unfinished-jobs'
import { r6MergedDecision131 } from '#agents/who-may-what'
import { filterModelPicker132 } from '#assistant/model-picker'
import * as revert from '#builder/finished/revert'
import * as sheets from '#builder/finished/revert-sheets'
import { rehydrateInbox132 } from '#builder/job/sent-while-building'
import { agentSteps131, stepCap131, windDownBuild131 } from '#builder/job/step-limit'
import { isIgnored131, readIgnore131 } from '#builder/write/ignored-files'
import { confirmDlg132, toast132 } from '#kit/dialogs'
import { findId } from '#kit/page'
import { retryLine131 } from '#models/failure-texts'
import { recordLastSent132 } from '#models/last-request'
import { compactionNote131, compactionThinking131 } from '#models/long-talks/note-of-summary'
import { compactionDue131, runCompactionFold132 } from '#models/long-talks/sum-up'
import { showSent132 } from '#models/show-last-request'
import * as events from '#relay/events'
import * as settings from '#settings/backup/file'
import { pendingPermList132, permDenialStore131, permLastDenial131 } from '#tools/permission-notes'

/** What chats and their agents offer to callers from outside, who know it by name alone. */
export const Vexora131 = {
  pickableAgents: records.pickableAgents131,
  pickableAgentIds: records.pickableAgentIds131,
  agentRecord: records.agentRecord131,
  pickerAgentModel: pickerAgentModel131,
  exploreDepth: records.exploreDepth131,
  exploreDepthLine: records.exploreDepthLine131,
  agentSteps: agentSteps131,
  stepCap: stepCap131,
  windDownBuild: windDownBuild131,
  compactionDue: compactionDue131,
  compactionNote: compactionNote131,
  compactionThinking: compactionThinking131,
  permDenialStore: permDenialStore131,
  permLastDenial: permLastDenial131,
  mergedDecision: r6MergedDecision131,
  readIgnore: readIgnore131,
  isIgnored: isIgnored131,
  validateSettingsImport: settings.validateSettingsImport131,
  exportSettings: settings.exportSettings131,
  importSettings: settings.importSettings131,
  updatesEnabledGet: settings.updatesEnabledGet131,
  updatesEnabledSet: settings.updatesEnabledSet131,
  migrationBackupKey: settings.migrationBackupKey131,
  restoreMigrationBackup: settings.restoreMigrationBackup131,
  affinityHeaders: affinityHeaders131,
  providerError: providerError131,
  retryLine: retryLine131,
  revertMessage: revert.revertMessage131,
  unrevertMessage: revert.unrevertMessage131,
}

/**
 * A second set with keys of its own, so a caller has to know which object holds a name:
 * revertMessage is in the first, while revertStaged and deletePart are here, though all three come
 * from the same module. Those two also differ from the inner names, revertMessageStaged132 and
 * deleteMessagePart132. typedWorkerError builds on the first set's providerError and adds type132,
 * reason132 and code132 where the body gives them. updateContextBar is the one entry written in
 * place, and does nothing if the element isn't found.
 */
export const Vexora132 = {
  toast: toast132,
  confirmDlg: confirmDlg132,
  showSent: showSent132,
  recordLastSent: recordLastSent132,
  filterModelPicker: filterModelPicker132,
  pendingPermList: pendingPermList132,
  postEventBus: events.postEventBus132,
  sessionsActivePost: events.sessionsActivePost132,
  sessionsActiveGet: events.sessionsActiveGet132,
  waitJobStatus: events.waitJobStatus132,
  runCompactionFold: runCompactionFold132,
  revertStage: sheets.revertStage132,
  revertStaged: revert.revertMessageStaged132,
  openDiffReview: sheets.openDiffReview132,
  renderDiffReview: sheets.renderDiffReview132,
  openPartDelete: sheets.openPartDelete132,
  deletePart: revert.deleteMessagePart132,
  typedWorkerError: typedWorkerError132,
  rehydrateInbox: rehydrateInbox132,
  /** It holds nothing and stays hidden. */
  updateContextBar: () => findId('contextBar132')?.classList.add('hidden'),
  checkSurvivingSubagentJobs: checkSurvivingSubagentJobs132,
}
