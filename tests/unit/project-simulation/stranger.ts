// Another company's service, which says only what it has to: of a project that the page has named itself just the parts
// that it was asked for, no empty lists, and a measured room's windows under new names each time.

import type { ThreeDProject } from '../../../src/core/three-d-project/index.ts'

/** The parts that an answer has, by the end of the path; all other paths are answered with the whole project. */
const TOLD: [path: RegExp, parts: (keyof ThreeDProject)[]][] = [
  [/\/photos\/[^/]+\/view$/, ['revision', 'referencePhotos']],
  [/\/photos(\/[^/]+)?$/, ['revision', 'referencePhotos', 'photoRenders', 'measurementOverlays']],
  [/\/photos-from-estimate$/, ['revision', 'referencePhotos']],
  [/\/(photo-analysis|furniture-list)$/, ['revision', 'photoAnalysis']],
  [/\/measurement-overlays(\/[^/]+)?$/, ['measurementOverlays']],
  [/\/photo-renders(\/[^/]+\/approve)?$/, ['revision', 'photoRenders']],
  [/\/three-d-projects\/[^/]+$/, ['revision']],
]

export async function inBrief(path: string, answer: Response): Promise<Response> {
  const { status, headers } = answer
  const isJson = headers.get('content-type')?.includes('json')
  if (isJson) return Response.json(briefly(path, await answer.json()), { status })
  return new Response(await answer.arrayBuffer(), { status, headers })
}

function briefly(path: string, answer: object): object {
  const { project, projects } = answer as { project?: ThreeDProject; projects?: ThreeDProject[] }
  if (projects) return { projects: projects.map(inFewWords) }
  if (!project) return answer
  const [, parts] = TOLD.find(([end]) => end.test(path)) ?? []
  const told = Object.entries(inFewWords(project)).filter(
    ([name]) => !parts || parts.includes(name as keyof ThreeDProject),
  )
  return { ...answer, project: Object.fromEntries(told) }
}

const inFewWords = ({ openings, ...project }: ThreeDProject): object =>
  JSON.parse(
    JSON.stringify({
      ...project,
      openings: openings.map((opening) => ({ ...opening, id: crypto.randomUUID() })),
    }),
    (_, value) => (Array.isArray(value) && value.length === 0 ? undefined : value),
  )
