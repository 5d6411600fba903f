// The phone app's own script, loaded last on every page: it hands the system's back button to the
// page, and leaves the app when the page has nothing to go back from.

import { App } from '@capacitor/app'

const pageBack = () => window.KORVANT_COMPANY_NAV?.back() || window.KORVANT_ESTIMATE_MENU?.back()

void App.addListener('backButton', () => {
  if (window.KORVANT_HANDLE_BACK) window.KORVANT_HANDLE_BACK()
  else if (!pageBack()) void App.exitApp()
})
