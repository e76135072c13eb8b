interface Size {
  width: number;
  height: number;
}
interface Box extends Size {
  left: number;
  top: number;
}

/**
 * The part of a camera's picture that is seen inside a frame. The picture fills its place on the screen from edge to
 * edge, so whatever of it has no room there is cut off on both sides alike.
 */
export function pictureInFrame(frame: Box, place: Box, picture: Size): Box {
  const whole = { left: 0, top: 0, ...picture };
  if (!frame.width || !frame.height || !place.width || !place.height) return whole;
  const scale = Math.max(place.width / picture.width, place.height / picture.height);
  const cut = (side: "width" | "height") => (picture[side] * scale - place[side]) / 2;
  return {
    left: (frame.left - place.left + cut("width")) / scale,
    top: (frame.top - place.top + cut("height")) / scale,
    width: frame.width / scale,
    height: frame.height / scale,
  };
}
