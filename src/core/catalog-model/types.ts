// A 3D model of the company's catalogue: how it is put into a room, and what it may cost to draw.

export interface Point3 {
  x: number
  y: number
  z: number
}

export interface Box3 {
  min: Point3
  max: Point3
}

export interface ModelMount {
  type: 'floor' | 'ceiling' | 'wall'
  /** In the model's own axes. */
  point: Point3
  /** Unit vector from the model towards the surface that holds it. */
  direction: Point3
}

export interface ModelMetadata {
  units: 'm'
  upAxis: 'Y'
  dimensions: Point3
  mount: ModelMount
  /** The most triangles that the model may have. */
  polygonLimit: number
  /** The longest side of its pictures, in pixels. */
  textureLimit: number
  license: string
  /** Russian, for the search. */
  categoryName: string
  tags: string[]
}

export interface CatalogModel extends ModelMetadata {
  id: string
  name: string
  catalogCategory: string
  assetUrl: string
  /** 24 hexadecimal digits. */
  version: string
  /** In the model's own axes; a model without it can't be placed. */
  bounds?: Box3
}
