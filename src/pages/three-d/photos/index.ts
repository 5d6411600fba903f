// The panel of the project's photos: which there are, how the room's camera is matched to one of them, and
// what is made of it. All of it is drawn from the state, at any moment.

import { showAiState } from '../company.ts'
import { state } from '../state.ts'
import { refreshAlignment, wireAlignment } from './alignment.ts'
import { refreshAnalysis, wireAnalysis } from './analysis-panel.ts'
import { addReferencePoint, refreshCalibration, wireCalibration } from './calibration.ts'
import { onPhotoPress, refreshLayer } from './layer.ts'
import { addRegionPoint, refreshMasks, wireMasks } from './masks.ts'
import { refreshPhotoList, settleChoice, wirePhotoList } from './photos.ts'
import { releaseGonePictures } from './pictures.ts'
import { refreshPreview } from './preview.ts'
import { refreshRenders, wireRenders } from './renders.ts'

/** Runs once, while the page starts. */
export function wirePhotos() {
  wirePhotoList()
  wireAnalysis()
  wireAlignment()
  wireCalibration()
  wireMasks()
  wireRenders()
  onPhotoPress((point) => {
    if (state.work.photoTool === 'mask') addRegionPoint(point)
    else addReferencePoint(point)
  })
  refreshPhotos()
}

export function refreshPhotos() {
  settleChoice()
  state.page.bridge?.ui?.setPhotos(state.stored.referencePhotos)
  releaseGonePictures()
  refreshPhotoList()
  refreshAnalysis()
  refreshPreview()
  refreshAlignment()
  refreshCalibration()
  refreshMasks()
  refreshLayer()
  refreshRenders()
  showAiState()
}
