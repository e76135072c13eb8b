/*
 * Renders a button whose face is a background image; `JSON.stringify` quotes the address, so that
 * spaces or brackets in it do not break `url()`.
 */
import "../display/banner.css";

interface UiImageButtonProps {
  imgSrc: string;
  onClick: () => void;
  /** The text in the image. */
  label: string;
}

export const UiImageButton = ({ imgSrc, onClick, label }: UiImageButtonProps) => (
  <button
    type="button"
    className="ui-image-button"
    style={{ backgroundImage: `url(${JSON.stringify(imgSrc)})` }}
    aria-label={label}
    onClick={() => onClick()}
  />
);
