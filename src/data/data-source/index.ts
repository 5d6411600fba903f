// Where the pages get their data from: chosen once when a page starts, by the build's configuration.

import { isNativeApp } from '../app-links.ts'
import type { DataSource } from './contract.ts'
import { createWebDataSource } from './web.ts'
import { createLocalStorageErrorDataSource, createLocalTestDataSource } from './without-storage.ts'

export { apiUrl } from './api-url.ts'
export * from './decisions.ts'
export { createLocalStorageErrorDataSource, createLocalTestDataSource, createWebDataSource }

const TEXT = {
  noFactoryOnPhone:
    'window.KORVANT_CREATE_LOCAL_DATA_SOURCE не зарегистрирован — сборка не подключила local-data-source.',
  noFactory:
    '[data-source] mode=local, но window.KORVANT_CREATE_LOCAL_DATA_SOURCE не задан — тестовый режим в памяти',
  notNative: '[data-source] Нет нативной оболочки — тестовый режим в памяти.',
  storageClosed:
    '[data-source] Постоянное хранилище на Android не открылось; тестовым режимом оно не подменяется.',
}

export async function selectDataSource(): Promise<DataSource> {
  const mode = globalThis.window?.KORVANT_DATA_SOURCE_MODE
  if (mode === 'local') return selectPhoneStore()
  return mode === 'local-test' ? createLocalTestDataSource() : createWebDataSource()
}

/**
 * A real phone never gets the test source: an empty editor that saves nothing must not look like a
 * working phone whose estimates have vanished.
 */
async function selectPhoneStore(): Promise<DataSource> {
  const createStore = window.KORVANT_CREATE_LOCAL_DATA_SOURCE
  if (typeof createStore === 'function') {
    try {
      return (await createStore()) || createLocalTestDataSource()
    } catch (error) {
      return withoutStore(error)
    }
  }
  if (isNativeAndroidRuntime()) {
    console.error(`[data-source] ${TEXT.noFactoryOnPhone}`)
    return createLocalStorageErrorDataSource(new Error(TEXT.noFactoryOnPhone))
  }
  console.warn(TEXT.noFactory)
  return createLocalTestDataSource()
}

function withoutStore(error: unknown): DataSource {
  if ((error as { code?: unknown } | null)?.code === 'NOT_NATIVE_PLATFORM') {
    console.warn(TEXT.notNative, (error as Error).message)
    return createLocalTestDataSource()
  }
  console.error(TEXT.storageClosed, error)
  return createLocalStorageErrorDataSource(error)
}

export function isNativeAndroidRuntime(): boolean {
  return isNativeApp()
}

/**
 * Only the web signs in on the page itself. Elsewhere the block is hidden, switched off and emptied,
 * so that no typed password lingers. Answers whether web sign-in applies.
 */
export function configureWebAuthentication(
  kind: DataSource['kind'],
  block?: HTMLElement | null,
): boolean {
  const applies = kind === 'web'
  if (!block) return applies
  block.hidden = !applies
  block.classList.toggle('is-hidden', !applies)
  for (const field of block.querySelectorAll<HTMLInputElement | HTMLButtonElement>(
    'input, button',
  )) {
    field.disabled = !applies
    if (!applies && field.tagName === 'INPUT') field.value = ''
  }
  return applies
}
