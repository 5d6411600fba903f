// A ceiling may be changed after its picture was chosen: then the client reads of one and sees another. Whoever hands
// over an estimate is told so, on the page that makes the client's version and above the service's own paper.

export const checkPictureOf = (rooms: string) =>
  `${rooms}: материал потолка изменён после выбора картинки — проверьте, подходит ли она ещё.`
