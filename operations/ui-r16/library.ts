/*
 * Gathers the operations of this folder into one object and lists how their arguments are ordered.
 * Operations that build elements first pass through `inPage`, which answers with a refusal where
 * there is no document; the rest go in as they are. A module that is spread contributes whatever
 * it exports, so a new export there becomes an operation too. For a spread component module, the
 * types then also demand a sentence in the list below.
 */
import * as controls from '#operations/ui-r16/controls'
import * as css from '#operations/ui-r16/css'
import { inPage } from '#operations/ui-r16/elements'
import * as feedback from '#operations/ui-r16/feedback'
import * as layout from '#operations/ui-r16/layout'
import { createBulkActionSelectionR16, createDateRangeHistoryFilterR16 } from '#operations/ui-r16/lists'
import * as overlays from '#operations/ui-r16/overlays'
import * as resources from '#operations/ui-r16/resources'
import * as shortcutsAndAccount from '#operations/ui-r16/shortcuts-and-account'
import * as themeControl from '#operations/ui-r16/theme-control'
import { importCustomThemeR16 } from '#operations/ui-r16/theme-files'
import { createToastServiceR16 } from '#operations/ui-r16/toasts'
import * as tokens from '#operations/ui-r16/tokens'

/** These build elements. Without a page to build in, each has its sentence. */
const components = inPage(
  { ...controls, ...feedback, ...layout, ...overlays, ...themeControl },
  {
    createDatePickerR16: 'DatePicker needs a browser window.',
    createDateRangePickerR16: 'DateRangePicker needs a browser window.',
    createTagInputR16: 'TagInput needs a browser window.',
    createSegmentedControlR16: 'SegmentedControl needs a browser window.',
    createSwitchR16: 'Switch needs a browser window.',
    createSliderR16: 'Slider needs a browser window.',
    createStepperR16: 'Stepper needs a browser window.',

    createShimmerTextR16: 'ShimmerText needs a browser window.',
    createSkeletonR16: 'Skeleton needs a browser window.',
    createEmptyStateR16: 'EmptyState needs a browser window.',
    createBadgeR16: 'Badge needs a browser window.',
    createBannerR16: 'Banner needs a browser window.',
    createProgressBarR16: 'ProgressBar needs a browser window.',
    createKbdR16: 'Kbd needs a browser window.',
    createVisuallyHiddenR16: 'VisuallyHidden needs a browser window.',

    createBreadcrumbsR16: 'Breadcrumbs need a browser window.',
    createPaginationR16: 'Pagination needs a browser window.',
    createTreeListR16: 'TreeList needs a browser window.',
    createResizablePanelsR16: 'Resizable panels need a connected panel and handle.',
    buildHeaderRightActionSlotR16: 'The header slot needs a browser window.',

    createTooltipR16: 'Tooltip needs a connected control.',
    createFocusTrappedModalR16: 'The modal needs a browser window.',
    createThemeAccentRadiusControlR16: 'Theme controls need a browser window.',
  },
)

/**
 * With equal names the later entry wins, so `components` comes last and its guarded builders can't
 * be replaced by a spread above it. Theme import, toasts and the two list operations are named one
 * by one, which keeps other exports of their modules out. They and the spreads above `components`
 * get no check for a page here.
 */
export const UiCoreR16 = {
  version: '7.0.168-r16-draft',
  ...tokens,
  ...css,
  ...resources,
  ...shortcutsAndAccount,
  importCustomThemeR16,
  createToastServiceR16,
  createDateRangeHistoryFilterR16,
  createBulkActionSelectionR16,
  ...components,
}

/**
 * The same object under a second name, not a copy.
 */
export { UiCoreR16 as operations }

/**
 * Shared by the operations that take the app's adapters first and their input second. In the table
 * below the order is what counts: createBadgeR16 gets the label, then the input as its options.
 * auditDeadCssEliminationR16 has no entry, since it reads `rules` and `usedSelectors` from the
 * whole input itself. The key type allows only names that exist in `UiCoreR16`, so a renamed
 * operation shows up here as a type error.
 */
const asked = ['adapters', 'input']

/** What each operation takes, in order, where it isn't the whole input alone. */
export const parameters: Readonly<Partial<Record<keyof typeof UiCoreR16, readonly string[]>>> = {
  buildLiveMachineResourcesViewR16: asked,
  manageNotificationSoundsR16: asked,
  manageProjectColoursR16: asked,
  importCustomThemeR16: asked,
  manageKeyboardShortcutsR16: asked,
  placeStatusLogsTabR16: asked,
  manageFeatureFlagsR16: asked,
  createThemeAccentRadiusControlR16: asked,
  buildSignedInProfilePictureR16: asked,
  disconnectRemoteSessionR16: asked,

  getDensityTokensR16: ['mode'],
  auditAtomicClassDeduplicationR16: ['inventory'],
  mapLogicalPropertiesForRtlR16: ['style'],
  resolveThemeTokenOverridesR16: ['base', 'overrides'],

  buildHeaderRightActionSlotR16: ['actions', 'input'],
  createStepperR16: ['steps', 'current', 'input'],
  createShimmerTextR16: ['value', 'input'],
  createBadgeR16: ['label', 'input'],
  createProgressBarR16: ['value', 'input'],
  createKbdR16: ['keys', 'input'],
  createVisuallyHiddenR16: ['value', 'input'],
  createTooltipR16: ['target', 'content', 'input'],
  createBreadcrumbsR16: ['items', 'input'],
  createTreeListR16: ['nodes', 'input'],
}
