// What is to be made in a room: its client may have got several 3D projects of it, and have chosen in each.

import type { ClientSelection, ProjectSource, ThreeDProject } from './types.ts'

type MeasuredRoom = Pick<ProjectSource, 'estimateId' | 'roomId'>

export interface ChoiceInProject<Project> {
  choice: ClientSelection
  project: Project
}

/** Of the warning that the estimate names another mounting than the client's choice, and maybe another canvas. */
export const OTHER_MOUNT = 'estimate-mount'

/** Copies of a project show the same one. */
export const isSameRoom = (one?: MeasuredRoom, other?: MeasuredRoom): boolean =>
  one !== undefined && one.estimateId === other?.estimateId && one.roomId === other.roomId

/** Of all 3D projects of one room. */
export function newestChoice<Project extends Pick<ThreeDProject, 'clientSelections'>>(
  projects: readonly Project[],
): ChoiceInProject<Project> | undefined {
  const madeAt = ({ choice }: ChoiceInProject<Project>) => Date.parse(choice.createdAt)
  return projects
    .flatMap((project) => (project.clientSelections ?? []).map((choice) => ({ choice, project })))
    .reduce<ChoiceInProject<Project> | undefined>(
      (newest, one) => (!newest || madeAt(one) > madeAt(newest) ? one : newest),
      undefined,
    )
}
