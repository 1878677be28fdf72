import { agentRecord, pickerAgents } from '#agents/runtime/agent-record'
import { BuildClaims, InboxRows } from '#agents/runtime/claims'
import { lineSim130 } from '#agents/runtime/closest-block'
import * as commands from '#agents/runtime/command-check'
import { diffLines, turnDiff } from '#agents/runtime/diffs'
import { createDoorbell, createInterrupt } from '#agents/runtime/doorbell'
import * as edits from '#agents/runtime/edit-match'
import * as failures from '#agents/runtime/failures'
import * as files from '#agents/runtime/files'
import * as hooks from '#agents/runtime/hooks'
import { createBuildInbox } from '#agents/runtime/inbox'
import * as jobs from '#agents/runtime/jobs'
import { createReportOutbox } from '#agents/runtime/outbox'
import { applyPatch, parsePatch } from '#agents/runtime/patch'
import * as permissions from '#agents/runtime/permissions'
import { createPlanMode } from '#agents/runtime/plan-mode'
import * as prompts from '#agents/runtime/prompts'
import { buildQuestion, formatQuestionAnswers } from '#agents/runtime/questions'
import { readSseToEnd } from '#agents/runtime/read-to-end'
import * as skills from '#agents/runtime/skills'
import { createStatusList } from '#agents/runtime/status-list'
import * as steps from '#agents/runtime/steps'
import { createStopScope } from '#agents/runtime/stop-scope'
import * as usage from '#agents/runtime/usage'
import * as compaction from '#models/long-talks/summary-prompt'
import { VERSION } from '#rules/version'

/**
 * What runs and agents are made of under its published name, for callers outside the page that know it by name alone; our
 * own code imports the functions directly.
 */
export const VexoraR6 = {
  taggedError: failures.taggedError,
  taggedErrorTypes: failures.taggedErrorTypes,
  WIND_DOWN_INSTRUCTION: steps.WIND_DOWN_INSTRUCTION,
  windDownInstruction: steps.windDownInstruction,
  stepBudget: steps.stepBudget,
  readSseToEnd,
  resolveStepContext: steps.resolveStepContext,
  ...prompts,
  ...permissions,
  ...commands,
  createStopScope,
  ...compaction,
  diffLines,
  turnDiff,
  BuildClaims,
  InboxRows,
  createInterrupt,
  createDoorbell,
  createBuildInbox,
  createReportOutbox,
  ...usage,
  ...jobs,
  createPlanMode,
  createTodoList: createStatusList,
  buildQuestion,
  formatQuestionAnswers,
  lineSim130,
  ...edits,
  parsePatch,
  applyPatch,
  ...files,
  ...skills,
  agentRecord,
  pickerAgents,
  ...hooks,
  VERSION: { app: VERSION.app, webVersion: VERSION.webVersion },
}
