// Versions of an estimate for the client. Each is a copy: later edits, prices and company details
// do not reach it, and its link can be revoked.

import { clientEstimateView } from '../../../src/core/estimate-model/index.ts'
import { chosenPictures } from '../generations.ts'
import { refuse, type Service } from '../http.ts'
import { newToken } from '../secrets.ts'
import {
  type CompanyModule,
  type EstimateRecord,
  findModule,
  type ReleaseRecord,
} from '../state.ts'
import { visibleEstimate } from './estimates.ts'

const TEXT = {
  incomplete:
    'Смета заполнена не полностью. Укажите размеры, позиции и цены всех помещений и повторите.',
  notFound: 'Версия для клиента не найдена.',
}

export const RELEASE_PAGE = '/estimate-release.html'

/**
 * Each handler first gets its estimate from visibleEstimate and passes a Response from it straight
 * on, so releases are reached only through an estimate that this call may open.
 */
export function addReleases(service: Service) {
  const { app, state, records, now } = service
  const releasesPath = '/api/admin/estimates/:id/releases'

  app.get(releasesPath, (call) => {
    const record = visibleEstimate(call, service)
    if (record instanceof Response) return record
    // The store holds the releases of all estimates together. Dates written by toISOString sort as
    // text in order of time, so the oldest comes first.
    const releases = records
      .list('estimate-releases')
      .filter(({ estimateId }) => estimateId === record.id)
      .sort((one, other) => one.createdAt.localeCompare(other.createdAt))
    return call.json({ releases: releases.map(answerOf) })
  })

  app.post(releasesPath, (call) => {
    const record = visibleEstimate(call, service)
    if (record instanceof Response) return record
    const module = findModule(state, record.moduleKey)
    if (!module || !record.summary.isComplete) return refuse(call, 409, TEXT.incomplete)
    const release = releaseOf(module, record, now().toISOString())
    records.put('estimate-releases', release)
    return call.json({ release: answerOf(release) }, 201)
  })

  app.delete(`${releasesPath}/:releaseId`, (call) => {
    const record = visibleEstimate(call, service)
    if (record instanceof Response) return record
    const release = records.find('estimate-releases', call.req.param('releaseId'))
    // An unknown id gives undefined here, which differs from the record's id too, so it gets the
    // same 404 as a release of another estimate.
    if (release?.estimateId !== record.id) return refuse(call, 404, TEXT.notFound)
    // Revoking again keeps the first date and gives the same answer. The record stays in the
    // store, so the list goes on showing the release with its revokedAt.
    if (release.revokedAt === null)
      records.put('estimate-releases', { ...release, revokedAt: now().toISOString() })
    return call.json({})
  })
}

/**
 * Gathers everything the client sees at this moment. The estimate is cloned deeply, so that its
 * nested parts are not shared with the record that is edited later.
 */
export function releaseOf(
  module: CompanyModule,
  record: EstimateRecord,
  createdAt: string,
): ReleaseRecord {
  // Number and summary are spread after the document, so the record's own values win over fields
  // of the same name in it.
  const { id, moduleKey, revision, number, document, summary } = record
  const { companyName, contacts, logoDataUrl } = module.profile
  return {
    id: crypto.randomUUID(),
    moduleKey,
    token: newToken(),
    estimateId: id,
    revision,
    createdAt,
    revokedAt: null,
    estimate: structuredClone(clientEstimateView({ ...document, number, summary })),
    pictures: chosenPictures(record),
    profile: { companyName, contacts, logoDataUrl },
    theme: { ...module.theme },
  }
}

export function releaseAddress({ token }: Pick<ReleaseRecord, 'token'>): string {
  return `${RELEASE_PAGE}?release=${token}`
}

/**
 * The list gets only what is needed to show and revoke a release; the copied estimate, pictures
 * and profile are left out. While revokedAt is null, the release has not been revoked.
 */
function answerOf({ id, revision, createdAt, revokedAt, token }: ReleaseRecord) {
  return { id, revision, createdAt, revokedAt, url: releaseAddress({ token }) }
}
