// The two sources that keep nothing and say so: for a plain browser without the phone's shell, and
// for a phone whose store did not open.

import type { DataSource, ModuleRecord } from './contract.ts'

const TEXT = {
  company: 'Тестовый режим',
  testKeepsNothing: 'Тестовый режим без сети: постоянное хранение недоступно в этом окружении.',
  storageClosed: 'Постоянное хранилище недоступно.',
}

export function createLocalTestDataSource(): DataSource {
  return {
    kind: 'local-test',
    persistent: false,
    getCompany: async () => emptyCompany(TEXT.company),
    ...keepsNothing(TEXT.testKeepsNothing),
  }
}

export function createLocalStorageErrorDataSource(error: unknown): DataSource {
  const storageError = (error as Error | null)?.message || String(error)
  return {
    kind: 'local-error',
    persistent: false,
    storageError,
    getCompany: async () => {
      throw new Error(storageError)
    },
    ...keepsNothing(TEXT.storageClosed),
  }
}

/** A company of which nothing is known: the page then works with its built-in lists. */
export function emptyCompany(companyName: string): ModuleRecord {
  return {
    companyName,
    theme: {},
    catalog: [],
    estimateItemCatalog: null,
    voiceEstimateEnabled: false,
  }
}

function keepsNothing(
  error: string,
): Pick<DataSource, 'saveEstimate' | 'loadEstimate' | 'listEstimates'> {
  const refuse = async () => ({ ok: false, status: 0, data: { error } })
  return {
    saveEstimate: refuse,
    loadEstimate: refuse,
    listEstimates: async () => ({ ok: true, status: 200, data: { estimates: [] } }),
  }
}
