/*
 * Joins the exports of four modules into one object and records beside it how the arguments of its
 * operations are ordered. The table is keyed by the names on that object, so an entry for a name
 * that no longer exists is a type error. An operation without an entry is allowed, since the
 * record is partial, and it takes the whole input as its one argument.
 */
import * as help from '#operations/ui-r17/help-centre'
import * as localisation from '#operations/ui-r17/localisation'
import * as motion from '#operations/ui-r17/motion'
import * as variants from '#operations/ui-r17/variants'

/**
 * Spreads apply from left to right, so a name exported by two modules would end up with the value
 * from the later one. The version stands first and would give way in the same manner.
 */
export const UiCoreR17 = { version: '7.0.168-r17-draft', ...variants, ...help, ...motion, ...localisation }

/**
 * The same object under a second name, not a copy.
 */
export { UiCoreR17 as operations }

/**
 * One array serves many entries, so a change to it would reach them all. The words are names of
 * inputs and may differ from the parameter names in the code, which are often "request" or
 * "options".
 */
const asked = ['adapters', 'input']

/** What each operation takes, in order, where it isn't the whole input alone. */
export const parameters: Readonly<Partial<Record<keyof typeof UiCoreR17, readonly string[]>>> = {
  buildInteractiveVariantTokensR17: asked,
  resolveThemeConditionsOnTokensR17: asked,
  buildMediaQueryTokenVariantsR17: asked,
  buildCriticalCssFromTokensR17: asked,
  buildFontLoadingPlanR17: asked,
  resolveConditionalStyleDataR17: asked,
  buildPseudoElementTokenMapR17: asked,
  validateStyleValuesAtGateR17: asked,
  resolvePreferredColourSchemeTokensR17: asked,
  lintStylesAgainstDesignTokensR17: ['source'],
  memoizeStringOnlyR17: ['work', 'input'],
  shallowEqualSettingsR17: ['one', 'other'],
  createMirroredActionConstantsR17: ['names'],

  searchInAppHelpR17: ['articles', 'query', 'input'],
  buildHelpChangelogViewR17: ['releases', 'input'],
  resolveVersionedHelpArticleR17: ['catalogue', 'articleId', 'appVersion'],
  buildHelpSidebarNavigationR17: ['articles', 'articleId'],
  buildHelpArticleTableOfContentsR17: ['headings'],
  resolveHelpGuideLiveEmbedR17: asked,
  buildAnnouncementsAndWhatsNewViewR17: ['announcements', 'appVersion'],
  manageHelpLocaleSwitcherR17: asked,
  recordHelpArticleFeedbackR17: asked,
  checkHelpArticleLinksR17: ['adapters', 'links'],
  buildHelpArticleDeepLinkR17: ['adapters', 'articleId', 'version'],
  buildFiveMinuteTutorialTrackR17: asked,
  recordHelpSearchFailureR17: asked,

  attachDirectionalFocusNavigationR17: ['container', 'input'],
  buildSpringMotionProfileR17: asked,
  attachChatRowSwipeRevealR17: ['row', 'input'],
  createCarouselPaginationIndicatorR17: asked,
  updateApplicationBadgeR17: asked,
  createRotatingStatusTextSwitcherR17: ['lines', 'input'],
  buildGlassMaterialStyleR17: asked,
  usePrefersReducedMotionR17: ['listener'],

  buildDescribedStringCatalogR17: ['entries'],
  hashStringIdentityR17: ['source'],
  selectCldrPluralCategoryR17: ['count', 'locale', 'input'],
  resolveGenderPronounFormR17: ['forms', 'gender', 'fallback'],
  translateEnumValueR17: ['translations', 'name', 'value'],
  formatDateAndNumberForLocaleR17: ['value', 'locale', 'input'],
  buildTranslationCollectionBatchR17: ['adapters', 'entries', 'input'],
  translateWithSourceFallbackR17: ['catalogue', 'key', 'locale', 'fallback'],
  manageApplicationLanguageSwitchR17: asked,
  buildTranslatorContextPacketR17: ['entries'],
  buildLocalizedExistingSignInSurfaceR17: asked,
}
