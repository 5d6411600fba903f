// The phone app's own script, loaded last on every page: it hands the system's back button to the
// page, and leaves the app when the page has nothing to go back from.

import { App } from '@capacitor/app'

const pageBack = () =>
  Boolean(window.KORVANT_COMPANY_NAV?.back() || window.KORVANT_ESTIMATE_MENU?.back())

window.KORVANT_HANDLE_BACK ??= pageBack

void App.addListener('backButton', () => {
  // A frame that closed may have taken its own handler away.
  const goBack = window.KORVANT_HANDLE_BACK ?? pageBack
  if (!goBack()) void App.exitApp()
})
