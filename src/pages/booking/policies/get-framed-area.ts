interface Size {
  width: number;
  height: number;
}
interface Box extends Size {
  left: number;
  top: number;
}

/**
 * Returns the part of a camera picture that is visible inside a frame. The video covers its element completely, so
 * equal parts are cut off on both sides.
 */
export function getFramedArea(frame: Box, video: Box, picture: Size): Box {
  const wholePicture = { left: 0, top: 0, ...picture };
  if (!frame.width || !frame.height || !video.width || !video.height) return wholePicture;
  const scale = Math.max(video.width / picture.width, video.height / picture.height);
  const getCutOff = (side: "width" | "height") => (picture[side] * scale - video[side]) / 2;
  return {
    left: (frame.left - video.left + getCutOff("width")) / scale,
    top: (frame.top - video.top + getCutOff("height")) / scale,
    width: frame.width / scale,
    height: frame.height / scale,
  };
}
