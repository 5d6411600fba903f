// What is to be made in a room: its client may have got several 3D projects of it, and have chosen in each.

import type { ClientSelection, ProjectSource, ThreeDProject } from './types.ts'

type MeasuredRoom = Pick<ProjectSource, 'estimateId' | 'roomId'>

/** Marks the warning that the estimate names another mounting than the client has chosen, and maybe another canvas. */
export const OTHER_MOUNT = 'estimate-mount'

/** Whether two projects show one room of an estimate, as copies do. A service may write null for no room. */
export const isSameRoom = (one?: MeasuredRoom | null, other?: MeasuredRoom | null): boolean =>
  one != null && one.estimateId === other?.estimateId && one.roomId === other.roomId

/** `projects`: all 3D projects of one room. */
export function newestChoice<Project extends Pick<ThreeDProject, 'clientSelections'>>(
  projects: readonly Project[],
): { choice: ClientSelection; project: Project } | undefined {
  const madeAt = ({ choice }: { choice: ClientSelection }) => Date.parse(choice.createdAt)
  return projects
    .flatMap((project) => (project.clientSelections ?? []).map((choice) => ({ choice, project })))
    .sort((one, other) => madeAt(other) - madeAt(one))[0]
}
