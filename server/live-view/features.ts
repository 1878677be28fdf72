/**
 * For Chromium. The lists below an address bar that nobody sees take as much of the processor as a page does. Only the last
 * of such flags counts, so the features that Playwright turns off stand here once more.
 */
export const fewerFeatures: string = `--disable-features=${[
  ...['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup', 'AimEnabled', 'LensOverlay', 'MediaRouter', 'OptimizationHints'],
  ...['AvoidUnnecessaryBeforeUnloadCheckSync', 'DestroyProfileOnBrowserClose', 'AvoidCorsURLLoaderRestartOnRedirect'],
  ...['HttpsUpgrades', 'HttpsFirstBalancedModeAutoEnable', 'ThirdPartyStoragePartitioning', 'PaintHolding'],
  ...['SuppressFullscreenFromUnfocusedView', 'NetworkTimeServiceQuerying', 'PreconnectToSearch'],
  // What these report to a site goes past whoever holds what its pages send.
  ...['Reporting', 'NetworkErrorLogging', 'AttributionReporting', 'FedCm'],
  // A window that no picture shows, and in which nobody could press anything.
  'DocumentPictureInPictureAPI',
].join(',')}`
